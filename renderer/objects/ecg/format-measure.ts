import { formatNumber } from '../../ui/index.ts'

/** With one decimal, unless that is a zero. */
export function formatMeasure(value: number): string {
  return formatNumber(Number.isFinite(value) ? Math.round(value * 10) / 10 : 0)
}
