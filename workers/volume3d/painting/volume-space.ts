/**
 * The shaders know no patient: for them, places are shares of the volume's three sides. These functions convert
 * directions and planes.
 */
import { dot, type Vector3 } from '#shared/geometry/vectors.ts'
import { sharesAt, type VolumeGrid } from '#shared/geometry/volume-grid.ts'
import type { Plane } from '../messages.ts'

const eachAxis = (value: (axis: 0 | 1 | 2) => number): Vector3 => [value(0), value(1), value(2)]

export const dimensionsOf = ({ columns, rows, slices }: VolumeGrid): Vector3 => [columns, rows, slices]

/** The direction as seen from the volume, whose sides may lie askew in the patient. Its length stays the same. */
export const alongSides = ({ direction }: VolumeGrid, way: Vector3): Vector3 => eachAxis((axis) => dot(way, direction[axis]))

/** How much the shares change along a way through the patient. */
export function wayInShares(grid: VolumeGrid, way: Vector3): Vector3 {
  const [mm, counts] = [alongSides(grid, way), dimensionsOf(grid)]
  return eachAxis((axis) => mm[axis] / grid.spacing[axis] / counts[axis])
}

/** Four numbers. The first three, multiplied with a place, and the last give the height above the plane in mm. */
export function planeInShares(grid: VolumeGrid, { origin, normal }: Plane): readonly [number, number, number, number] {
  const [sides, counts] = [alongSides(grid, normal), dimensionsOf(grid)]
  const factors = eachAxis((axis) => sides[axis] * grid.spacing[axis] * counts[axis])
  return [...factors, -dot(factors, sharesAt(grid, origin))]
}
