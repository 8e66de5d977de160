/** Writes numbers for people to read, in the manner of the window's language. All texts of the program use it. */
import { localeForTag } from '#shared/windows/locale.ts'
import { i18n } from './page-locale.ts'

type NumberForm = {
  /** The number always has this many decimals. Without it, it has as many as it needs. */
  readonly decimals?: number
  /** Large counts are written in groups of digits, as in "12,345 files". Measured values are not. */
  readonly isCount?: boolean
}

/**
 * Formats are kept, since making one takes far longer than using it, and a scan changes several numbers many times a
 * second.
 */
const formats = new Map<string, Intl.NumberFormat>()

function formatFor(language: string, { decimals, isCount = false }: NumberForm): Intl.NumberFormat {
  const key = `${language} ${decimals} ${isCount}`
  let format = formats.get(key)
  if (!format) {
    format = new Intl.NumberFormat(localeForTag(language), {
      minimumFractionDigits: decimals,
      maximumFractionDigits: decimals ?? 9,
      useGrouping: isCount,
      signDisplay: 'negative',
    })
    formats.set(key, format)
  }
  return format
}

export function formatNumber(value: number, form: NumberForm = {}, language = i18n.language): string {
  // Such a number looks the same in every language. Making the page's first format would take a tenth of the time from
  // a click to an image.
  if (form.decimals === undefined && Number.isInteger(value) && value >= 0 && value < 1000) return String(value)
  return formatFor(language, form).format(value)
}

// This serves texts that contain `{{count, number}}`.
i18n.services.formatter?.add('number', (value: number, language = i18n.language) => formatNumber(value, { isCount: true }, language))

/**
 * For thickness and spacing: one decimal or, for the pixels of a mammogram, of which that would leave nothing, two
 * significant digits.
 */
export function formatMm(mm: number, language = i18n.language): string {
  return mm > 0 && mm < 0.1 ? formatNumber(Number(mm.toPrecision(2)), {}, language) : formatNumber(mm, { decimals: 1 }, language)
}

/** Reads what somebody typed, with a point or a comma before the decimals. Answers undefined where it is no number. */
export function parseNumber(text: string): number | undefined {
  const number = text.trim() === '' ? NaN : Number(text.replace(',', '.'))
  return Number.isFinite(number) ? number : undefined
}
