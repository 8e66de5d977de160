/**
 * How grey rises from the lower end of a window to its upper one, where the file wants something else than a straight
 * line: with a soft toe and shoulder, or by a table of its own.
 */
import { numbersOf, textOf, type ImageHeader } from './header-values.ts'
import { firstItem, lookupTable, type LookupTable } from './lookup-table.ts'

export type GreyCurve = 'line' | 'sigmoid' | LookupTable

/** A table is one of several views that the file offers. With a window beside it the window counts, which can be told and set. */
export function greyCurveOf(header: ImageHeader = {}): GreyCurve {
  if ((numbersOf(header.WindowWidth)[0] ?? 0) > 0) return textOf(header.VOILUTFunction) === 'SIGMOID' ? 'sigmoid' : 'line'
  const item = firstItem(header.VOILUTSequence)
  const mayBeNegative = numbersOf(header.PixelRepresentation)[0] === 1 || (numbersOf(header.RescaleIntercept)[0] ?? 0) < 0
  return (item && lookupTable(header, item.LUTDescriptor, item.LUTData, mayBeNegative)) ?? 'line'
}

/** Black is 0, white 1; so far has the value come through the window. */
export function shadeAt(share: number, curve: GreyCurve): number {
  if (curve === 'sigmoid') return 1 / (1 + Math.exp(-4 * (share - 0.5)))
  const within = Math.min(1, Math.max(0, share))
  if (curve === 'line') return within
  return curve.entries[Math.round(within * (curve.entries.length - 1))]! / (2 ** curve.bits - 1)
}
