/** Where the three planes stand in the patient. What the views show follows from these cameras alone. */
import { along, dot, minus, type Vector3 } from '#shared/geometry/vectors.ts'
import { crossingOfPlanes, rightOf, type ViewCamera } from '#shared/geometry/view-camera.ts'
import type { Size } from '#shared/geometry/view-place.ts'
import type { Plane } from '../../imaging/index.ts'

export const PLANES = ['axial', 'sagittal', 'coronal'] as const satisfies readonly Plane[]

/** The centre of the camera lies on the plane. */
export type PlaneCamera = ViewCamera

export type PlaneCameras = Readonly<Record<Plane, PlaneCamera>>

/**
 * The one point that all three planes pass through. There always is one: only two planes are turned at a time, and both
 * alike, so no two ever become parallel.
 */
export const crossingOf = (cameras: PlaneCameras): Vector3 => crossingOfPlanes(Object.values(cameras), cameras.axial.centre)

/** A view that is panned to a point keeps it this far from the edge, in px. */
const MARGIN = 10

/** Pans a view of this size, in px, just far enough to have the point in sight. */
export function keptInSight(camera: PlaneCamera, point: Vector3, { width, height }: Size): PlaneCamera {
  const away = minus(point, camera.centre)
  const { up } = camera
  const pixelMm = camera.height / height
  const beyond = (direction: Vector3, size: number) => {
    const distance = dot(away, direction)
    const isInSight = Math.abs(distance) <= (size / 2) * pixelMm
    return isInSight ? 0 : distance - Math.sign(distance) * Math.max(0, size / 2 - MARGIN) * pixelMm
  }
  const [right, upwards] = [beyond(rightOf(camera), width), beyond(up, height)]
  return right === 0 && upwards === 0 ? camera : { ...camera, centre: along(camera.centre, [right, rightOf(camera)], [upwards, up]) }
}

const showsCrossing = (cameras: PlaneCameras, plane: Plane, size: Size): boolean =>
  keptInSight(cameras[plane], crossingOf(cameras), size) === cameras[plane]

/**
 * The views that have to be panned after the crossing. Where a single plane moves, it is scrolled, or its line is dragged: then only
 * views that had the crossing in sight keep it there. Whoever has zoomed in beside it wants to stay where he is.
 */
export function followingCrossing(now: PlaneCameras, before: PlaneCameras, sizeOf: (plane: Plane) => Size): readonly Plane[] {
  const isOneScrolled = PLANES.filter((plane) => now[plane] !== before[plane]).length === 1
  return PLANES.filter((plane) => !showsCrossing(now, plane, sizeOf(plane)) && (!isOneScrolled || showsCrossing(before, plane, sizeOf(plane))))
}
