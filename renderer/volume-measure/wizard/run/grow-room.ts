/**
 * Computes the block of voxels in which a lesion may grow. It has the width and height of the box that the user has
 * drawn, and reaches above and below the slice with the seed.
 */
import type { Box } from '../../../lesions/index.ts'

type GrowRoom = {
  /** The first column, row and slice, from 0, and the number of each. */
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
 * The seed may lie on any slice of the lesion, even the last one. So the block reaches as far as the box is wide both
 * above and below the seed.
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

/** The range of pixels that the box touches, cut off at the edge of the image. */
function pixelsBetween(a: number, b: number, length: number): readonly [first: number, end: number] {
  const first = Math.min(length, Math.max(0, Math.floor(Math.min(a, b))))
  return [first, Math.max(first, Math.min(length, Math.ceil(Math.max(a, b))))]
}
