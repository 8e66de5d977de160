/** Where the other two planes cut through a view, and what a press there takes hold of. In px from its upper left corner. */
import { clipLine, ENDLESS } from '#shared/geometry/clip-line.ts'
import { cross, dot } from '#shared/geometry/vectors.ts'
import { rightOf } from '#shared/geometry/view-camera.ts'
import { distanceInView, type Point, type Size } from '#shared/geometry/view-place.ts'
import type { Plane } from '../../imaging/index.ts'
import { PLANES, type PlaneCameras } from './mpr-cameras.ts'

export type CrosshairLine = {
  /** The one that it stands for. */
  readonly plane: Plane
  readonly ends: readonly [Point, Point]
  /** Those that are in sight: they turn the planes. */
  readonly handles: readonly Point[]
}

/** Of the shorter side, from the centre to each handle. */
const HANDLE_DISTANCE = 0.32

/** `centre`: where the crossing of the planes lies in the view, maybe out of sight. */
export function crosshairLines(cameras: PlaneCameras, shown: Plane, centre: Point, size: Size): readonly CrosshairLine[] {
  const { normal, up } = cameras[shown]
  const right = rightOf(cameras[shown])
  return PLANES.filter((plane) => plane !== shown).flatMap((plane) => {
    const along = cross(normal, cameras[plane].normal)
    const length = Math.hypot(...along)
    const direction: Point = [dot(along, right) / length, -dot(along, up) / length]
    const ends = clipLine([centre, [centre[0] + direction[0], centre[1] + direction[1]]], size.width, size.height, ENDLESS)
    if (!ends) return []
    const away = Math.min(size.width, size.height) * HANDLE_DISTANCE
    const handles = [-away, away].map((distance): Point => [centre[0] + distance * direction[0], centre[1] + distance * direction[1]])
    return [{ plane, ends, handles: handles.filter(([x, y]) => x >= 0 && y >= 0 && x <= size.width && y <= size.height) }]
  })
}

/** What a press would do: turn both planes, move both, or move one. */
export type Grip = { readonly kind: 'rotate' | 'center' } | { readonly kind: 'move'; readonly plane: Plane }

/** In px. */
const REACH = { rotate: 16, center: 12, move: 10 }

function distanceToLine([x, y]: Point, [[ax, ay], [bx, by]]: CrosshairLine['ends']): number {
  return Math.abs((bx - ax) * (ay - y) - (ax - x) * (by - ay)) / Math.hypot(bx - ax, by - ay)
}

/** `reach` below 1 leaves more room to whatever else the mouse does there. */
export function gripAt(point: Point, lines: readonly CrosshairLine[], centre: Point, reach = 1): Grip | undefined {
  if (lines.some(({ handles }) => handles.some((handle) => distanceInView(point, handle) < REACH.rotate * reach))) return { kind: 'rotate' }
  if (distanceInView(point, centre) < REACH.center * reach) return { kind: 'center' }
  const [nearest] = lines
    .map(({ plane, ends }) => ({ plane, away: distanceToLine(point, ends) }))
    .toSorted((a, b) => a.away - b.away)
  return nearest && nearest.away <= REACH.move * reach ? { kind: 'move', plane: nearest.plane } : undefined
}
