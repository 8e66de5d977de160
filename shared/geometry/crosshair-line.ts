/** The line in which another plane cuts through a view. Whoever takes hold of its handles turns that plane. */
import { clipLine, ENDLESS, type Line } from './clip-line.ts'
import { cross, dot, unit, type Vector3 } from './vectors.ts'
import { rightOf, type ViewCamera } from './view-camera.ts'
import type { Point, Size } from './view-place.ts'

type CuttingLine = {
  /** The line from edge to edge of the view. Undefined where it passes the view by. */
  readonly ends: Line | undefined
  readonly handles: readonly [Point, Point]
}

/** How far each handle lies from the centre, as a share of the shorter side of the view. */
const HANDLE_DISTANCE = 0.32

/** The planes cross at `centre`, which is a place in the view, maybe out of sight. */
export function crosshairLine(camera: ViewCamera, otherNormal: Vector3, centre: Point, { width, height }: Size): CuttingLine {
  const way = unit(cross(camera.normal, otherNormal))
  const [right, down] = [dot(way, rightOf(camera)), -dot(way, camera.up)]
  const at = (distance: number): Point => [centre[0] + distance * right, centre[1] + distance * down]
  const away = Math.min(width, height) * HANDLE_DISTANCE
  return { ends: clipLine([centre, at(1)], width, height, ENDLESS), handles: [at(-away), at(away)] }
}
