/** Converts between points in the patient and places in a view, which are in px from its upper left corner. */
import { along, dot, minus, type Vector3 } from './vectors.ts'
import { rightOf, type ViewCamera } from './view-camera.ts'

export type Point = readonly [x: number, y: number]
export type Size = { readonly width: number; readonly height: number }

/** This is asked for very many places, and `Math.hypot` takes ten times as long. */
export const distanceInView = (place: Point, to: Point): number => Math.sqrt((to[0] - place[0]) ** 2 + (to[1] - place[1]) ** 2)

/** How far a place lies from the line between two others, whose ends count as places of the line. */
export function distanceToLine(place: Point, from: Point, to: Point): number {
  const wayX = to[0] - from[0]
  const wayY = to[1] - from[1]
  const square = wayX ** 2 + wayY ** 2
  const share = square === 0 ? 0 : ((place[0] - from[0]) * wayX + (place[1] - from[1]) * wayY) / square
  const within = Math.min(1, Math.max(0, share))
  return Math.sqrt((from[0] + within * wayX - place[0]) ** 2 + (from[1] + within * wayY - place[1]) ** 2)
}

/** How far a hand has gone round the centre from one place to the next, in radians and anticlockwise. */
export function turnInView([x, y]: Point, from: Point, to: Point): number {
  const angleAt = (place: Point) => Math.atan2(y - place[1], place[0] - x)
  return angleAt(to) - angleAt(from)
}

/** Drops the point onto the plane of the view and answers where it lies there. */
export function placeOnView(camera: ViewCamera, { width, height }: Size, point: Vector3): Point {
  const away = minus(point, camera.centre)
  const scale = height / camera.height
  return [width / 2 + dot(away, rightOf(camera)) * scale, height / 2 - dot(away, camera.up) * scale]
}

/**
 * The point in the patient that lies behind a place in the view, as deep as the point `like`. Without `like` it lies on
 * the plane of the view.
 */
export function pointBehind(camera: ViewCamera, { width, height }: Size, [x, y]: Point, like: Vector3 = camera.centre): Vector3 {
  const mm = camera.height / height
  const depth = dot(minus(like, camera.centre), camera.normal)
  return along(camera.centre, [(x - width / 2) * mm, rightOf(camera)], [(height / 2 - y) * mm, camera.up], [depth, camera.normal])
}
