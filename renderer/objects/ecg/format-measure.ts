import { formatNumber } from '../../ui/index.ts'

/** Writes one decimal, unless it is a zero. */
export function formatMeasure(value: number): string {
  return formatNumber(Number.isFinite(value) ? Math.round(value * 10) / 10 : 0)
}
