/** Converts the marks of saved presentations to shapes on the screen. */
import { toDegrees } from '#shared/geometry/angles.ts'
import { distanceInView, type Point } from '#shared/geometry/view-place.ts'
import type { PresentationGraphic } from '#shared/dicom/object-records.ts'

export type Attributes = Readonly<Record<string, string | number>>

export type MarkShape =
  | { readonly tag: 'circle' | 'ellipse' | 'polyline' | 'polygon'; readonly attributes: Attributes; readonly isDot?: true }
  | { readonly tag: 'text'; readonly at: Point; readonly lines: readonly string[]; readonly isBelow: boolean }

const DOT_RADIUS = 3

function placesOf(points: readonly number[], placeOf: (x: number, y: number) => Point | undefined): readonly Point[] | undefined {
  const places = Array.from({ length: Math.floor(points.length / 2) }, (_, at) => placeOf(points[2 * at]!, points[2 * at + 1]!))
  return places.every((place) => place !== undefined) ? places : undefined
}

/** The shape of a mark on screen. Answers undefined if the mark has no size, or if its position there is unknown. */
export function shapeOf(
  { kind, points, closed, text, anchor }: PresentationGraphic,
  placeOf: (x: number, y: number) => Point | undefined,
): MarkShape | undefined {
  const places = placesOf(anchor ?? points, placeOf)
  const [first, second, third, fourth] = places ?? []
  if (!places || !first) return undefined
  const [cx, cy] = first
  if (kind === 'text') return text ? { tag: 'text', at: first, lines: text.split('\n'), isBelow: !anchor } : undefined
  if (kind === 'point') return { tag: 'circle', attributes: { cx, cy, r: DOT_RADIUS }, isDot: true }
  if (!second) return undefined
  if (kind === 'polyline' || kind === 'interpolated') {
    return { tag: closed ? 'polygon' : 'polyline', attributes: { points: places.map((place) => place.join()).join(' ') } }
  }
  const r = distanceInView(first, second)
  if (!(r > 0)) return undefined
  if (kind === 'circle') return { tag: 'circle', attributes: { cx, cy, r } }
  const minor = third && fourth ? distanceInView(third, fourth) : 0
  if (!(minor > 0)) return undefined
  const middle = { cx: (cx + second[0]) / 2, cy: (cy + second[1]) / 2 }
  const degrees = toDegrees(Math.atan2(second[1] - cy, second[0] - cx))
  const transform = `rotate(${degrees} ${middle.cx} ${middle.cy})`
  return { tag: 'ellipse', attributes: { ...middle, rx: r / 2, ry: minor / 2, transform } }
}
