/** Where points of the patient lie in a view, and the other way round. Places in px from its upper left corner. */
import { along, dot, minus } from '#shared/geometry/vectors.ts'
import { rightOf, type ViewCamera } from '#shared/geometry/view-camera.ts'
import type { Vector3 } from '#shared/instance-record.ts'

export type Point = readonly [x: number, y: number]
export type Size = { readonly width: number; readonly height: number }

export type FlatView = { readonly camera: ViewCamera; readonly size: Size }

/** Dropped onto the view's plane. */
export function placeOf({ camera, size }: FlatView, point: Vector3): Point {
  const away = minus(point, camera.centre)
  const scale = size.height / camera.height
  return [size.width / 2 + dot(away, rightOf(camera)) * scale, size.height / 2 - dot(away, camera.up) * scale]
}

/** On the view's plane. */
export function pointAt({ camera, size }: FlatView, [x, y]: Point): Vector3 {
  const scale = camera.height / size.height
  return along(camera.centre, [(x - size.width / 2) * scale, rightOf(camera)], [(size.height / 2 - y) * scale, camera.up])
}
