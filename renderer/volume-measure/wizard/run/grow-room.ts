/** Where a lesion may grow: the box that the user has drawn, as deep as it is wide. */
import type { Box } from '../../../lesions/index.ts'

type GrowRoom = {
  /** Whole pixels and slices of the stack, from 0: the first, and how many. */
  readonly corner: readonly [column: number, row: number, slice: number]
  readonly size: readonly [columns: number, rows: number, slices: number]
}

type Stack = {
  readonly columns: number
  readonly rows: number
  readonly slices: number
  readonly pixelSpacing: readonly [row: number, column: number]
  readonly spacingMm: number
}

/**
 * The user may have marked the lesion on any of its slices, even the last one. So there is room for all that is as high
 * as its box is wide, to both sides of that slice.
 */
export function growRoomOf({ x0, y0, x1, y1 }: Box, seedSlice: number, stack: Stack): GrowRoom {
  const [left, right] = pixelsBetween(x0, x1, stack.columns)
  const [top, bottom] = pixelsBetween(y0, y1, stack.rows)
  const [perRow, perColumn] = stack.pixelSpacing
  const reach = Math.ceil(Math.max(Math.abs(x1 - x0) * perColumn, Math.abs(y1 - y0) * perRow) / stack.spacingMm)
  const first = Math.max(0, seedSlice - reach)
  const end = Math.min(stack.slices, seedSlice + reach + 1)
  return { corner: [left, top, first], size: [right - left, bottom - top, end - first] }
}

/** All that the box touches, as far as the image goes. */
function pixelsBetween(a: number, b: number, length: number): readonly [first: number, end: number] {
  const first = Math.min(length, Math.max(0, Math.floor(Math.min(a, b))))
  return [first, Math.max(first, Math.min(length, Math.ceil(Math.max(a, b))))]
}
