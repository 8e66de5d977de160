/** Writes numbers for people to read, in the manner of the window's language. All texts of the program use it. */
import { localeForTag } from '#shared/windows/locale.ts'
import { i18n } from './page-locale.ts'

type NumberForm = {
  /** The number always has this many decimals. Without it, it has as many as it needs. */
  readonly decimals?: number
  /** Large counts are written in groups of digits, as in "12,345 files". Most measured values are not. */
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

/** What is smaller than this is left over from computing with fractions, and means zero. */
export const LEAST_MEASURED = 1e-9

/** One decimal, and three digits where the value is smaller than `whole`, since one would leave little or nothing of it. */
function withDigits(value: number, whole: number, language: string): string {
  const short = Number(value.toPrecision(3))
  const isSmall = Math.abs(short) >= LEAST_MEASURED && Math.abs(short) < whole
  return isSmall ? formatNumber(short, {}, language) : formatNumber(value, { decimals: 1 }, language)
}

/** For lengths, such as the size of a pixel. */
export const formatMeasured = (value: number, language = i18n.language): string => withDigits(value, 0.1, language)

/** For what pixels stand for. On many maps all of that is below 1. */
export const formatValue = (value: number, language = i18n.language): string => withDigits(value, 1, language)

/** Adds the unit in which all volumes of lesions are told. */
export const inCm3 = (volume: string): string => `${volume} cm³`

/** In Turkish the sign stands before the number. */
export const formatPercent = (percent: number) => i18n.t('exportProgress.percent', { percent })

/** Matches numbers with this sign before the decimals, and the other one between groups of three digits, if any. */
const typedNumber = (decimal: string, group: string) => new RegExp(`^[+-]?(?:[1-9]\\d{0,2}(?:\\${group}\\d{3})+|\\d*)(?:\\${decimal}\\d*)?$`)

/**
 * Reads what somebody typed. "1,000" is a thousand in English and one in Turkish. Both signs may stand before the decimals
 * where that cannot be taken for a group: "0,5" is a half in any language. Answers undefined where it is no number.
 */
export function parseNumber(text: string, language = i18n.language): number | undefined {
  const typed = text.trim()
  const writesComma = formatNumber(0.5, {}, language).includes(',')
  const [own, foreign] = writesComma ? ([',', '.'] as const) : (['.', ','] as const)
  const signs = [[own, foreign], [foreign, own]] as const
  const [decimal, group] = signs.find((each) => typedNumber(...each).test(typed)) ?? []
  if (!decimal || !group || !/\d/.test(typed)) return undefined
  const number = Number(typed.replaceAll(group, '').replace(decimal, '.'))
  return Number.isFinite(number) ? number : undefined
}
