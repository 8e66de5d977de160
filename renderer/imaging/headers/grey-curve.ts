/**
 * How grey rises from the lower end of a window to its upper one. Usually this is a straight line, but a file may ask
 * for an S-shaped curve or bring a table of its own.
 */
import { numbersOf, textOf, type ImageHeader } from './header-values.ts'
import { firstItem, lookupTable, type LookupTable } from './lookup-table.ts'

export type GreyCurve = 'line' | 'sigmoid' | LookupTable

/**
 * A table is one of several views that the file offers. A window beside it goes first, since a window can be named and
 * changed by the user.
 */
export function greyCurveOf(header: ImageHeader = {}): GreyCurve {
  if ((numbersOf(header.WindowWidth)[0] ?? 0) > 0) return textOf(header.VOILUTFunction) === 'SIGMOID' ? 'sigmoid' : 'line'
  const item = firstItem(header.VOILUTSequence)
  const mayBeNegative = numbersOf(header.PixelRepresentation)[0] === 1 || (numbersOf(header.RescaleIntercept)[0] ?? 0) < 0
  return (item && lookupTable(header, item.LUTDescriptor, item.LUTData, mayBeNegative)) ?? 'line'
}

/**
 * The shade for a value that lies this far through the window, from 0 at its lower end to 1 at its upper one. Black is
 * 0, white 1.
 */
export function shadeAt(share: number, curve: GreyCurve): number {
  if (curve === 'sigmoid') return 1 / (1 + Math.exp(-4 * (share - 0.5)))
  const within = Math.min(1, Math.max(0, share))
  if (curve === 'line') return within
  return curve.entries[Math.round(within * (curve.entries.length - 1))]! / (2 ** curve.bits - 1)
}
