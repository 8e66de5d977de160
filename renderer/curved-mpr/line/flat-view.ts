import type { ViewCamera } from '#shared/geometry/view-camera.ts'
import { placeOnView, pointBehind, type Point, type Size } from '#shared/geometry/view-place.ts'
import { dot, minus, type Vector3 } from '#shared/geometry/vectors.ts'

export type FlatView = { readonly camera: ViewCamera; readonly size: Size }

export const placeOf = ({ camera, size }: FlatView, point: Vector3): Point => placeOnView(camera, size, point)

/** The point of the patient under a place on the view, on the plane that the view shows. */
export const pointAt = ({ camera, size }: FlatView, place: Point): Vector3 => pointBehind(camera, size, place)

/** From this distance on, a point does not belong to what the view shows. */
const FAR_MM = 10

export const isFar = ({ camera: { centre, normal } }: FlatView, point: Vector3): boolean => Math.abs(dot(minus(point, centre), normal)) > FAR_MM
