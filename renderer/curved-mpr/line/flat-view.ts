import type { ViewCamera } from '#shared/geometry/view-camera.ts'
import { placeOnView, pointBehind, type Point, type Size } from '#shared/geometry/view-place.ts'
import type { Vector3 } from '#shared/geometry/vectors.ts'

export type FlatView = { readonly camera: ViewCamera; readonly size: Size }

export const placeOf = ({ camera, size }: FlatView, point: Vector3): Point => placeOnView(camera, size, point)

/** On the view's plane. */
export const pointAt = ({ camera, size }: FlatView, place: Point): Vector3 => pointBehind(camera, size, place)
