import { formatNumber } from '../../ui/index.ts'

/** Writes a measured value with one decimal, or with none if that is 0. */
export function formatMeasure(value: number): string {
  return formatNumber(Number.isFinite(value) ? Math.round(value * 10) / 10 : 0)
}
