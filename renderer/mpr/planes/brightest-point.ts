/** Finds the voxel that a maximum intensity projection shows: the brightest one on the line of sight, within the slab. */
import { along, type Vector3 } from '#shared/geometry/vectors.ts'
import { voxelAt } from '#shared/geometry/volume-grid.ts'
import type { SeriesVolume } from '../../imaging/index.ts'

/** Samples are taken this many times within the length of a voxel. */
const SAMPLES = 4

type Volume = Pick<SeriesVolume, 'grid' | 'slices' | 'isInverted'>

/** The value with its sign turned where white stands for the lowest ones, so that a brighter voxel always has the higher one. */
function brightnessAt({ grid, slices, isInverted }: Volume, point: Vector3): number | undefined {
  const [column, row, slice] = voxelAt(grid, point).map(Math.round) as [number, number, number]
  if (column < 0 || row < 0 || column >= grid.columns || row >= grid.rows) return undefined
  const value = slices[slice]?.[row * grid.columns + column]
  return value !== undefined && isInverted ? -value : value
}

/**
 * `normal` has the length 1. If several samples in a row are equally bright, their middle is answered, which is the
 * middle of a voxel or of a vessel. Undefined if the line of sight misses the volume.
 */
export function brightestPointAlongRay(volume: Volume, point: Vector3, normal: Vector3, thicknessMm: number): Vector3 | undefined {
  const step = Math.min(...volume.grid.spacing) / SAMPLES
  const steps = Math.floor(thicknessMm / 2 / step)
  let best: { readonly value: number; readonly from: number; readonly to: number } | undefined
  for (let index = -steps; index <= steps; index++) {
    const value = brightnessAt(volume, along(point, [index * step, normal]))
    if (value === undefined) continue
    if (!best || value > best.value) best = { value, from: index, to: index }
    else if (value === best.value && index === best.to + 1) best = { ...best, to: index }
  }
  return best && along(point, [((best.from + best.to) / 2) * step, normal])
}
