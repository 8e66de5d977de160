/**
 * The user can move the words beside a drawing. They keep their place relative to it from then on. In the toolkit they stay
 * behind when the drawing is moved, and then seem to belong to another one.
 */
import { along, midpoint, minus, type Vector3 } from '#shared/geometry/vectors.ts'
import { pointsOf } from '../measure/outline.ts'
import type { Annotation } from '../annotations/annotations.ts'
import { mannerOf } from '../annotations/manners.ts'

/** Noted on a drawing: the way to the middle of its words from the place that they are tied to. */
type OnDrawing = { readonly wordsWay?: Vector3 }

/** The words of an arrow are tied to its tail, and all others to the middle of their drawing. */
function tieOf(annotation: Annotation): Vector3 {
  const points = pointsOf(annotation.data)
  const [first = [0, 0, 0], tail = first] = points
  if (mannerOf(annotation.metadata?.toolName).textAt === 'tail') return tail
  const edge = (most: typeof Math.min) => first.map((_, axis) => most(...points.map((point) => point[axis]!))) as unknown as Vector3
  return midpoint(edge(Math.min), edge(Math.max))
}

/** Absent while the words stand where the program puts them. */
export const wordsWayOf = ({ data }: Annotation): Vector3 | undefined => (data as OnDrawing).wordsWay

/** Where the middle of the words is in the patient, if the user has moved them. */
export function wordsPlaceOf(annotation: Annotation): Vector3 | undefined {
  const way = wordsWayOf(annotation)
  return way && along(tieOf(annotation), [1, way])
}

export function putWords(annotation: Annotation, place: Vector3): void {
  Object.assign(annotation.data, { wordsWay: minus(place, tieOf(annotation)) } satisfies OnDrawing)
}
