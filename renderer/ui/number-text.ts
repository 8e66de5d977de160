/** The one way to write a number that a person reads: as the window's language writes it. */
import { i18n } from './page-locale.ts'

type NumberForm = {
  /** Always so many; without it, as many as the number has. */
  readonly decimals?: number
  /** For counts, which grow long: 12,345 files. Measured values are written in one piece. */
  readonly isCount?: boolean
}

/** Making one takes far longer than using it, and a scan changes several numbers many times a second. */
const formats = new Map<string, Intl.NumberFormat>()

function formatFor(language: string, { decimals, isCount = false }: NumberForm): Intl.NumberFormat {
  const key = `${language} ${decimals} ${isCount}`
  let format = formats.get(key)
  if (!format) {
    format = new Intl.NumberFormat(language.toLowerCase().startsWith('tr') ? 'tr' : 'en', {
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
  // The same in every language. A page's first format takes a tenth of the time from a click to an image.
  if (form.decimals === undefined && Number.isInteger(value) && value >= 0 && value < 1000) return String(value)
  return formatFor(language, form).format(value)
}

// For texts with `{{count, number}}` in them.
i18n.services.formatter?.add('number', (value: number, language = i18n.language) => formatNumber(value, { isCount: true }, language))

/** Thickness and spacing: one decimal, and for the pixels of a mammogram, where that would say nothing, two digits that do. */
export function formatMm(mm: number, language = i18n.language): string {
  return mm > 0 && mm < 0.1 ? formatNumber(Number(mm.toPrecision(2)), {}, language) : formatNumber(mm, { decimals: 1 }, language)
}

/** As typed, with a point or a comma before the decimals; nothing where it is no number. */
export function parseNumber(text: string): number | undefined {
  const number = text.trim() === '' ? NaN : Number(text.replace(',', '.'))
  return Number.isFinite(number) ? number : undefined
}
