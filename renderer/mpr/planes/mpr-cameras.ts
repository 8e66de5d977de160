/** Where the three planes stand in the patient. What the views show follows from these cameras alone. */
import { along, dot, minus, type Vector3 } from '#shared/geometry/vectors.ts'
import { crossingOfPlanes, rightOf, type ViewCamera } from '#shared/geometry/view-camera.ts'
import type { Plane } from '../../imaging/index.ts'

export const PLANES = ['axial', 'sagittal', 'coronal'] as const satisfies readonly Plane[]

/** The centre of the camera lies on the plane. */
export type PlaneCamera = ViewCamera

export type PlaneCameras = Readonly<Record<Plane, PlaneCamera>>

/** The width of a view divided by its height. */
type Aspect = number

/**
 * The one point that all three planes pass through. There always is one: only two planes are turned at a time, and both
 * alike, so no two ever become parallel.
 */
export const crossingOf = (cameras: PlaneCameras): Vector3 => crossingOfPlanes(Object.values(cameras), cameras.axial.centre)

/** A view that is panned to a point keeps it away from the edge by this share of the view's height. */
const MARGIN = 0.03

/** Pans the view just far enough to have the point in sight. */
export function keptInSight(camera: PlaneCamera, point: Vector3, aspect: Aspect): PlaneCamera {
  const away = minus(point, camera.centre)
  const { up, height } = camera
  const beyond = (direction: Vector3, reach: number) => {
    const distance = dot(away, direction)
    return Math.abs(distance) <= reach ? 0 : distance - Math.sign(distance) * (reach - MARGIN * height)
  }
  const [right, upwards] = [beyond(rightOf(camera), (height * aspect) / 2), beyond(up, height / 2)]
  return right === 0 && upwards === 0 ? camera : { ...camera, centre: along(camera.centre, [right, rightOf(camera)], [upwards, up]) }
}
