/** From where the volume is seen, and how dragging changes that. */
import { seenFrom, type Side } from '#shared/geometry/body-planes.ts'
import { along, cross, dot, scaled, unit, type Vector3 } from '#shared/geometry/vectors.ts'
import { rightOf, turnedAbout, type ViewCamera } from '#shared/geometry/view-camera.ts'
import { middleOf, type VolumeGrid } from '#shared/geometry/volume-grid.ts'
import { pointBehind, turnInView, type Point, type Size } from '#shared/geometry/view-place.ts'

/** Anterior, posterior, left, right, superior and inferior: the sides from which the volume can be seen. */
export const ANATOMICAL_PRESETS = ['A', 'P', 'L', 'R', 'S', 'I'] as const satisfies readonly Side[]

/** Of the directions and their opposites the one nearest to the wanted one. */
function nearest(directions: readonly Vector3[], wanted: Vector3): Vector3 {
  const [best] = directions.toSorted((a, b) => Math.abs(dot(b, wanted)) - Math.abs(dot(a, wanted))) as [Vector3]
  return scaled(best, dot(best, wanted) < 0 ? -1 : 1)
}

/** The view is square to the slices. They may lie a little askew in the patient, and the view follows the slices. */
export function anatomicalViewOrientation(side: Side, { direction }: Pick<VolumeGrid, 'direction'>): Pick<ViewCamera, 'normal' | 'up'> {
  const wanted = seenFrom(side)
  const normal = nearest(direction, wanted.normal)
  return { normal, up: nearest(direction.filter((each) => Math.abs(dot(each, normal)) < 0.5), wanted.up) }
}

/**
 * The height of a view that has room for the volume from every side. With a tighter fit, the volume would grow and
 * shrink while it is turned.
 */
function wholeHeight({ columns, rows, slices, spacing }: VolumeGrid, { width, height }: Size): number {
  const longest = Math.max(columns * spacing[0], rows * spacing[1], slices * spacing[2])
  return longest / Math.min(1, Math.max(1, width) / Math.max(1, height))
}

/** The whole volume, seen from the same side as before. */
export const fitted = (grid: VolumeGrid, { up, normal }: Pick<ViewCamera, 'up' | 'normal'>, size: Size): ViewCamera => ({
  normal, up, centre: middleOf(grid), height: wholeHeight(grid, size),
})

/** Adapts the camera to another size of the view, so that what filled the view still does. */
export const resized = (camera: ViewCamera, grid: VolumeGrid, before: Size, after: Size): ViewCamera => ({
  ...camera, height: (camera.height * wholeHeight(grid, after)) / wholeHeight(grid, before),
})

const VIEWPORT_ZOOM_MIN = 0.2
const VIEWPORT_ZOOM_MAX = 30

export function zoomed(camera: ViewCamera, factor: number, grid: VolumeGrid, size: Size): ViewCamera {
  if (!(factor > 0) || !Number.isFinite(factor)) return camera
  const whole = wholeHeight(grid, size)
  return { ...camera, height: Math.min(whole / VIEWPORT_ZOOM_MIN, Math.max(whole / VIEWPORT_ZOOM_MAX, camera.height / factor)) }
}

/**
 * Turns the volume as if the hand lay on a ball around the middle of the view. What is seen there stays there, and a
 * drag across the view is half a turn.
 */
export function rotated(camera: ViewCamera, [x, y]: Point, { width, height }: Size): ViewCamera {
  const way = Math.hypot(x, y)
  if (way === 0) return camera
  const axis = along([0, 0, 0], [-x / way, camera.up], [-y / way, rightOf(camera)])
  return upright(turnedAbout(camera, camera.centre, axis, (way / Math.min(width, height)) * Math.PI))
}

/** After many small turns, rounding errors would leave the two directions no longer square to each other. */
function upright(camera: ViewCamera): ViewCamera {
  const normal = unit(camera.normal)
  return { ...camera, normal, up: unit(cross(normal, cross(camera.up, normal))) }
}

/** Turns the picture like a wheel about the middle of the view. */
export function rolled(camera: ViewCamera, from: Point, to: Point, { width, height }: Size): ViewCamera {
  return upright(turnedAbout(camera, camera.centre, camera.normal, -turnInView([width / 2, height / 2], from, to)))
}

export const panned = (camera: ViewCamera, [x, y]: Point, size: Size): ViewCamera => ({
  ...camera, centre: pointBehind(camera, size, [size.width / 2 - x, size.height / 2 - y]),
})
