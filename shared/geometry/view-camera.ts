/** Volumes in the patient, and the cameras that view them. All lines of sight of a camera are parallel. */
import type { Vector3 } from '../images/instance-record.ts'
import { along, cross, dot, minus, turned } from './vectors.ts'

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
}

/** A camera, in mm of the patient. Its directions have the length 1. */
export type ViewCamera = {
  /** The point in the middle of the view. */
  readonly centre: Vector3
  /** Points from the plane towards whoever looks at it. */
  readonly normal: Vector3
  readonly up: Vector3
  /** The distance from the upper edge of the view to its lower one. */
  readonly height: number
}

export const rightOf = ({ up, normal }: Pick<ViewCamera, 'up' | 'normal'>): Vector3 => cross(up, normal)

export function middleOf({ origin, spacing, direction, columns, rows, slices }: VolumeGrid): Vector3 {
  const half = (count: number, axis: 0 | 1 | 2) => [((count - 1) * spacing[axis]) / 2, direction[axis]] as const
  return along(origin, half(columns, 0), half(rows, 1), half(slices, 2))
}

/** Where a point lies, counted in columns, rows and slices. The centre of a voxel is at whole numbers. */
export const voxelAt = ({ origin, spacing, direction }: VolumeGrid, point: Vector3): Vector3 =>
  direction.map((side, axis) => dot(minus(point, origin), side) / spacing[axis]!) as unknown as Vector3

/**
 * The point itself if it lies in the volume, or else the nearest point that does, so that a plane through it always has
 * something to show.
 */
export function nearestInVolume({ origin, spacing, direction, columns, rows, slices }: VolumeGrid, point: Vector3): Vector3 {
  const away = minus(point, origin)
  const part = (count: number, axis: 0 | 1 | 2) =>
    [Math.min((count - 1) * spacing[axis], Math.max(0, dot(away, direction[axis]))), direction[axis]] as const
  return along(origin, part(columns, 0), part(rows, 1), part(slices, 2))
}

/** Drops a point at a right angle onto the plane of the camera. */
export function movedOnto({ centre, normal }: Pick<ViewCamera, 'centre' | 'normal'>, point: Vector3): Vector3 {
  return along(point, [dot(minus(centre, point), normal), normal])
}

/** Moves the camera's plane to the point and leaves the view as it is. */
export function movedTo<Camera extends ViewCamera>(camera: Camera, point: Vector3): Camera {
  return { ...camera, centre: along(camera.centre, [dot(minus(point, camera.centre), camera.normal), camera.normal]) }
}

/**
 * Moves a camera to the middle of the volume, and there onto a plane of voxels: halfway between two slices one would
 * see a blend of both.
 */
export function centredIn<Camera extends ViewCamera>(grid: VolumeGrid, camera: Camera): Camera {
  const { origin, spacing, direction, columns, rows, slices } = grid
  const voxel = (count: number, axis: 0 | 1 | 2) => [Math.floor((count - 1) / 2) * spacing[axis], direction[axis]] as const
  return movedTo({ ...camera, centre: middleOf(grid) }, along(origin, voxel(columns, 0), voxel(rows, 1), voxel(slices, 2)))
}

/** How far the volume reaches along a direction, from its one end to the other. */
export function reachOf({ spacing, direction, columns, rows, slices }: VolumeGrid, along: Vector3): number {
  return [columns, rows, slices].reduce((sum, count, axis) => sum + count * spacing[axis]! * Math.abs(dot(direction[axis]!, along)), 0)
}

/** The height of a view that just holds the whole volume. `aspect` is its width divided by its height. */
export function fittingHeight(grid: VolumeGrid, camera: Pick<ViewCamera, 'up' | 'normal'>, aspect: number): number {
  return Math.max(reachOf(grid, camera.up), reachOf(grid, rightOf(camera)) / aspect)
}

/** Turns a camera about a line through the point. */
export function turnedAbout<Camera extends ViewCamera>(camera: Camera, point: Vector3, axis: Vector3, radians: number): Camera {
  return {
    ...camera,
    centre: along(point, [1, turned(minus(camera.centre, point), axis, radians)]),
    normal: turned(camera.normal, axis, radians),
    up: turned(camera.up, axis, radians),
  }
}
