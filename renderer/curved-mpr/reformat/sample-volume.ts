/** Reads values between the voxels of a volume. */
import { along, type Vector3 } from '#shared/geometry/vectors.ts'
import { pointOfPlace, voxelAt } from '#shared/geometry/volume-grid.ts'
import type { SeriesVolume } from '../../imaging/index.ts'

export type CprVolume = Pick<SeriesVolume, 'grid' | 'slices' | 'isInverted'>

/** The value of samples that lie outside the volume. Being no number, it is black in every window, whatever values the volume has. */
export const OUTSIDE = NaN

type SampledLine = {
  readonly start: Vector3
  /** The way from one sample to the next, in mm. */
  readonly step: Vector3
  readonly count: number
}

/**
 * Writes `count` values from `offset` on. The volume reaches half a voxel beyond its outermost centres. A drag of the
 * centre line takes half a million of these within a frame, so nothing is made or called for each of them.
 */
export function sampleVolumeTrilinear({ grid, slices }: CprVolume, { start, step, count }: SampledLine, into: Float32Array, offset: number): void {
  const { columns, rows } = grid
  const [lastColumn, lastRow, lastSlice] = [columns - 1, rows - 1, slices.length - 1]
  const [i0, j0, k0] = voxelAt(grid, pointOfPlace(grid, start))
  const [i1, j1, k1] = voxelAt(grid, pointOfPlace(grid, along(start, [1, step])))
  const [di, dj, dk] = [i1 - i0, j1 - j0, k1 - k0]
  for (let sample = 0; sample < count; sample++) {
    let i = i0 + sample * di
    let j = j0 + sample * dj
    let k = k0 + sample * dk
    if (!(i >= -0.5 && j >= -0.5 && k >= -0.5 && i <= lastColumn + 0.5 && j <= lastRow + 0.5 && k <= lastSlice + 0.5)) {
      into[offset + sample] = OUTSIDE
      continue
    }
    i = i < 0 ? 0 : i > lastColumn ? lastColumn : i
    j = j < 0 ? 0 : j > lastRow ? lastRow : j
    k = k < 0 ? 0 : k > lastSlice ? lastSlice : k
    const column = i | 0
    const row = j | 0
    const slice = k | 0
    const right = column < lastColumn ? 1 : 0
    const below = row < lastRow ? columns : 0
    const near = slices[slice]!
    const far = slices[slice < lastSlice ? slice + 1 : slice]!
    const at = row * columns + column
    const x = i - column
    const y = j - row
    const nearTop = near[at]! + (near[at + right]! - near[at]!) * x
    const nearBottom = near[at + below]! + (near[at + below + right]! - near[at + below]!) * x
    const farTop = far[at]! + (far[at + right]! - far[at]!) * x
    const farBottom = far[at + below]! + (far[at + below + right]! - far[at + below]!) * x
    const inNear = nearTop + (nearBottom - nearTop) * y
    into[offset + sample] = inNear + (farTop + (farBottom - farTop) * y - inNear) * (k - slice)
  }
}
