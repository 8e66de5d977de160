/** Moves one slice of a tilted series to where it belongs in the upright volume. */
import { VOXEL_ARRAYS, type Voxels, type VoxelType } from '#shared/images/voxel-type.ts'
import type { SliceShift, TiltGrid } from '#shared/geometry/slices/tilt-plan.ts'

export type SliceToMove = {
  readonly grid: Pick<TiltGrid, 'outRows' | 'outCols' | 'originRow' | 'originCol'>
  readonly shift: SliceShift
  readonly columns: number
  readonly pixels: ArrayLike<number>
  /** The value of pixels that the slice does not cover. */
  readonly fill: number
  readonly type: VoxelType
}

/** A slice that lies this close to whole pixels is copied without blending, so that its values stay exact. */
const WHOLE_WITHIN_PX = 0.01

const isNearWhole = (shift: number) => Math.abs(shift - Math.round(shift)) <= WHOLE_WITHIN_PX

/** The pixel before a position, and how far the position lies beyond that pixel. */
function startOf(origin: number, shift: number, isCopy: boolean): readonly [pixel: number, beyond: number] {
  const position = origin - (isCopy ? Math.round(shift) : shift)
  return [Math.floor(position), position - Math.floor(position)]
}

export function resampleSlice({ grid, shift, columns, pixels, fill, type }: SliceToMove): Voxels {
  const { outRows, outCols, originRow, originCol } = grid
  const isCopy = isNearWhole(shift.shiftCol) && isNearWhole(shift.shiftRow)
  const [firstRow, belowRow] = startOf(originRow, shift.shiftRow, isCopy)
  const [firstCol, beyondCol] = startOf(originCol, shift.shiftCol, isCopy)
  const rows = pixels.length / columns
  const isRounded = type !== 'Float32Array'
  const moved = new VOXEL_ARRAYS[type](outRows * outCols)
  /**
   * Two neighbouring rows of the slice. They have one pixel more than the result, since each pixel is blended with the
   * next.
   */
  let upper = new Float64Array(outCols + 1)
  let lower = new Float64Array(outCols + 1)
  const readRow = (row: number, into: Float64Array) => {
    into.fill(fill)
    if (row < 0 || row >= rows) return
    const start = row * columns + firstCol
    const end = Math.min(into.length, columns - firstCol)
    for (let col = Math.max(0, -firstCol); col < end; col++) into[col] = pixels[start + col]!
  }
  readRow(firstRow, lower)
  for (let row = 0, at = 0; row < outRows; row++) {
    ;[upper, lower] = [lower, upper]
    readRow(firstRow + row + 1, lower)
    for (let col = 0; col < outCols; col++, at++) {
      const above = upper[col]! + (upper[col + 1]! - upper[col]!) * beyondCol
      const below = lower[col]! + (lower[col + 1]! - lower[col]!) * beyondCol
      const value = above + (below - above) * belowRow
      moved[at] = isRounded ? Math.round(value) : value
    }
  }
  return moved
}
