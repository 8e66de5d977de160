import { formatNumber, formatValue, i18n, LEAST_MEASURED } from '../../ui/index.ts'

/** The value of a pixel. Hounsfield units are whole, and a mean of them has one decimal. */
export const pixelValue = (value: number, unit: string, { isMean = false, language = i18n.language } = {}): string =>
  unit === 'HU' ? formatNumber(value, { decimals: isMean ? 1 : 0 }, language) : formatValue(value, language)

/** How many decimals a measured value needs to show three significant digits. What six cannot show is nothing. */
export function decimalsFor(value: number): number {
  const size = Math.abs(value)
  return Number.isFinite(size) && size >= 1e-6 ? Math.min(6, Math.max(0, 2 - Math.floor(Math.log10(size)))) : 0
}

/** Lengths and angles are written with a point in every language, as on other workstations. */
export const measuredNumber = (value: number): string =>
  Math.abs(value) >= 0.0001 ? value.toFixed(decimalsFor(value)) : String(Math.abs(value) < LEAST_MEASURED ? 0 : value)
