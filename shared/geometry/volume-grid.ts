/** Volumes in the patient. Places in a volume are counted in columns, rows and slices, with the centre of a voxel at whole numbers. */
import { along, dot, minus, type Vector3 } from './vectors.ts'

export type VolumeGrid = {
  readonly columns: number
  readonly rows: number
  readonly slices: number
  /** The centre of the first voxel, in mm of the patient. */
  readonly origin: Vector3
  /** From column to column, from row to row, from slice to slice, in mm. */
  readonly spacing: Vector3
  /** Along a row, along a column, from slice to slice. */
  readonly direction: readonly [Vector3, Vector3, Vector3]
  /**
   * Set where each slice was taken a little beside the one below it, as with a tilted gantry: how far, for each mm from
   * slice to slice. The grid has them straight above each other, and only its middle where it lies in the patient.
   */
  readonly lean?: Vector3
}

export const voxelAt = ({ origin, spacing, direction }: VolumeGrid, point: Vector3): Vector3 =>
  direction.map((side, axis) => dot(minus(point, origin), side) / spacing[axis]!) as unknown as Vector3

export function pointAt({ origin, spacing, direction }: VolumeGrid, [column, row, slice]: Vector3): Vector3 {
  return along(origin, [column * spacing[0], direction[0]], [row * spacing[1], direction[1]], [slice * spacing[2], direction[2]])
}

/** Moves a point within its slice, by as much as the slice was taken beside the middle one, or back by as much. */
function shifted(grid: VolumeGrid, point: Vector3, sign: 1 | -1): Vector3 {
  const { lean, direction } = grid
  return lean ? along(point, [sign * dot(minus(point, middleOf(grid)), direction[2]), lean]) : point
}

/** Where a point of the grid truly lies. Only between such places are lengths, angles and areas those of the patient. */
export const placeInPatient = (grid: VolumeGrid, point: Vector3): Vector3 => shifted(grid, point, 1)

/** Where the grid has what lies at a place in the patient. */
export const pointOfPlace = (grid: VolumeGrid, place: Vector3): Vector3 => shifted(grid, place, -1)

/** Where a volume has what another volume of the same series has at this point. */
export const pointFrom = (other: VolumeGrid, grid: VolumeGrid, point: Vector3): Vector3 => pointOfPlace(grid, placeInPatient(other, point))

/** The point at these shares of the columns, rows and slices. Shares of 0 and 1 lie on the outer faces of the volume. */
export const pointAtShares = (grid: VolumeGrid, [x, y, z]: Vector3): Vector3 =>
  pointAt(grid, [x * grid.columns - 0.5, y * grid.rows - 0.5, z * grid.slices - 0.5])

export function sharesAt(grid: VolumeGrid, point: Vector3): Vector3 {
  const [column, row, slice] = voxelAt(grid, point)
  return [(column + 0.5) / grid.columns, (row + 0.5) / grid.rows, (slice + 0.5) / grid.slices]
}

export const middleOf = (grid: VolumeGrid): Vector3 => pointAt(grid, [(grid.columns - 1) / 2, (grid.rows - 1) / 2, (grid.slices - 1) / 2])

/**
 * The point itself if it lies in the volume, or else the nearest point that does, so that a plane through it always has
 * something to show.
 */
export function nearestInVolume(grid: VolumeGrid, point: Vector3): Vector3 {
  const [column, row, slice] = voxelAt(grid, point)
  const within = (at: number, count: number) => Math.min(count - 1, Math.max(0, at))
  return pointAt(grid, [within(column, grid.columns), within(row, grid.rows), within(slice, grid.slices)])
}

/** Two voxels are equally near to the middle of an even number of them. The first one is taken, also where that was computed a little off. */
const nearestVoxel = (at: number) => Math.ceil(at - 0.501)

/** The centre of the voxel that lies nearest to the point. A plane through it shows voxels as they are, and no blend of two. */
export const voxelCentreNear = (grid: VolumeGrid, point: Vector3): Vector3 =>
  pointAt(grid, voxelAt(grid, nearestInVolume(grid, point)).map(nearestVoxel) as unknown as Vector3)

/** How far the volume reaches along a direction, from its one end to the other. */
export function reachOf({ spacing, direction, columns, rows, slices }: VolumeGrid, along: Vector3): number {
  return [columns, rows, slices].reduce((sum, count, axis) => sum + count * spacing[axis]! * Math.abs(dot(direction[axis]!, along)), 0)
}
