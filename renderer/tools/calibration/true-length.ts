/** As typed, with a point or a comma before the decimals; nothing unless it is a length. */
export function parseTrueLength(text: string): number | undefined {
  const mm = Number(text.replace(',', '.'))
  return Number.isFinite(mm) && mm > 0 ? mm : undefined
}
