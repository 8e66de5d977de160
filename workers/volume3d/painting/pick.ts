/** Finds what the user points at. */
import { along, dot, minus, type Vector3 } from '#shared/geometry/vectors.ts'
import { reachOf, voxelAt } from '#shared/geometry/volume-grid.ts'
import type { Scene } from '../messages.ts'
import type { VoxelStore } from '../voxels/voxel-store.ts'
import { seenFrom } from './colour-table.ts'

/** Tissue of a lower opacity is passed over. */
const SOLID = 0.5

function solidFrom({ colouring }: Scene): number {
  const [value] = colouring.opacity.find(([, opacity]) => opacity >= SOLID) ?? [Infinity]
  return value === Infinity ? seenFrom(colouring) : value
}

/** Follows the line of sight through `point` to the first solid tissue, or to its brightest point if only those are shown. */
export function pick({ grid, voxels, removed }: VoxelStore, scene: Scene, point: Vector3): Vector3 | undefined {
  const { columns, rows, slices, spacing } = grid
  const { eye: { normal, centre }, box: [from, to], cutPlane, isMip, isVolumeShown } = scene
  const solid = solidFrom(scene)
  if (!isVolumeShown) return undefined
  const step = Math.min(...spacing) / 2
  const reach = reachOf(grid, normal) + Math.abs(dot(minus(point, centre), normal))
  let best = -Infinity
  let found: Vector3 | undefined
  for (let way = reach; way > -reach; way -= step) {
    const at = along(point, [way, normal])
    const [i, j, k] = voxelAt(grid, at).map(Math.round) as [number, number, number]
    if (i < 0 || j < 0 || k < 0 || i >= columns || j >= rows || k >= slices) continue
    const isOutside = [(i + 0.5) / columns, (j + 0.5) / rows, (k + 0.5) / slices].some((share, axis) => share < from[axis]! || share > to[axis]!)
    if (isOutside || (cutPlane && dot(minus(at, cutPlane.origin), cutPlane.normal) < 0)) continue
    const index = (k * rows + j) * columns + i
    if (removed?.[index] === 1 || voxels[index]! <= Math.max(best, isMip ? -Infinity : solid)) continue
    if (!isMip) return at
    best = voxels[index]!
    found = at
  }
  return found
}
