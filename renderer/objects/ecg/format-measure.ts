/** With one decimal, unless that is a zero. */
export function formatMeasure(value: number): string {
  return Number.isFinite(value) ? String(Math.round(value * 10) / 10) : '0'
}
