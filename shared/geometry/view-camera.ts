/** The cameras that view the patient. All lines of sight of a camera are parallel. */
import { along, cross, distanceBetween, dot, minus, turned, type Vector3 } from './vectors.ts'
import { middleOf, pointAt, reachOf, type VolumeGrid } from './volume-grid.ts'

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

/** Drops a point at a right angle onto the plane of the camera. */
export function movedOnto({ centre, normal }: Pick<ViewCamera, 'centre' | 'normal'>, point: Vector3): Vector3 {
  return along(point, [dot(minus(centre, point), normal), normal])
}

/** The point nearest to `start` that the planes of all cameras pass through. The planes must stand at right angles to each other. */
export const crossingOfPlanes = (cameras: readonly Pick<ViewCamera, 'centre' | 'normal'>[], start: Vector3): Vector3 =>
  cameras.reduce((point, camera) => movedOnto(camera, point), start)

/** Moves the camera's plane to the point and leaves the view as it is. */
export function movedTo<Camera extends ViewCamera>(camera: Camera, point: Vector3): Camera {
  return { ...camera, centre: along(camera.centre, [dot(minus(point, camera.centre), camera.normal), camera.normal]) }
}

/**
 * Moves a camera to the middle of the volume, and there onto a plane of voxels: halfway between two slices one would
 * see a blend of both.
 */
export function centredIn<Camera extends ViewCamera>(grid: VolumeGrid, camera: Camera): Camera {
  const voxel = [grid.columns, grid.rows, grid.slices].map((count) => Math.floor((count - 1) / 2)) as unknown as Vector3
  return movedTo({ ...camera, centre: middleOf(grid) }, pointAt(grid, voxel))
}

/** Whether two cameras show the same, but for differences that the eye would not see. */
export function looksAlike(a: ViewCamera, b: ViewCamera): boolean {
  const away = distanceBetween(a.centre, b.centre) + Math.abs(a.height - b.height)
  return away < a.height / 1000 && dot(a.normal, b.normal) > 0.9999 && dot(a.up, b.up) > 0.9999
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
