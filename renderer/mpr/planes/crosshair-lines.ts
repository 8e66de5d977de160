/**
 * Where the other two planes cut a view, and what a press there takes hold of. Places are in pixels from the view's
 * upper left corner.
 */
import type { Line } from '#shared/geometry/clip-line.ts'
import { crosshairLine } from '#shared/geometry/crosshair-line.ts'
import { distanceInView, distanceToLine, type Point, type Size } from '#shared/geometry/view-place.ts'
import type { Plane } from '../../imaging/index.ts'
import { PLANES, type PlaneCameras } from './mpr-cameras.ts'

export type CrosshairLine = {
  /** The plane that cuts the view along this line. */
  readonly plane: Plane
  readonly ends: Line
  /** Dragging a handle turns the planes. Handles out of sight are left out. */
  readonly handles: readonly Point[]
}

/** `centre` is the place in the view where the planes cross; it may lie out of sight. */
export function crosshairLines(cameras: PlaneCameras, shown: Plane, centre: Point, size: Size): readonly CrosshairLine[] {
  return PLANES.filter((plane) => plane !== shown).flatMap((plane) => {
    const { ends, handles } = crosshairLine(cameras[shown], cameras[plane].normal, centre, size)
    const areSeen = ([x, y]: Point) => x >= 0 && y >= 0 && x <= size.width && y <= size.height
    return ends ? [{ plane, ends, handles: handles.filter(areSeen) }] : []
  })
}

/** What a press does: `rotate` turns the other two planes, `center` moves both of them, `move` moves one. */
export type Grip = { readonly kind: 'rotate' | 'center' } | { readonly kind: 'move'; readonly plane: Plane }

/** How close a press must be, in pixels. */
const REACH = { rotate: 16, center: 12, move: 10 }
/** The radius of the ring that is drawn around each handle. */
export const RING_PX = 8

export const isInRing = (point: Point, lines: readonly CrosshairLine[]): boolean =>
  lines.some(({ handles }) => handles.some((handle) => distanceInView(point, handle) <= RING_PX))

/** `reach` tells how much further than a mouse the hand reaches. */
export function gripAt(point: Point, lines: readonly CrosshairLine[], centre: Point, reach = 1): Grip | undefined {
  if (lines.some(({ handles }) => handles.some((handle) => distanceInView(point, handle) < REACH.rotate * reach))) return { kind: 'rotate' }
  if (distanceInView(point, centre) < REACH.center * reach) return { kind: 'center' }
  const [nearest] = lines
    .map(({ plane, ends }) => ({ plane, away: distanceToLine(point, ...ends) }))
    .toSorted((a, b) => a.away - b.away)
  return nearest && nearest.away <= REACH.move * reach ? { kind: 'move', plane: nearest.plane } : undefined
}
