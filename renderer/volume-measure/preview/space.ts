/** Computes the space that lesions take up, in mm along the columns, rows and slices of their stack. */
import { distanceBetween, midpoint, type Vector3 } from '#shared/geometry/vectors.ts'
import type { LesionSlice } from '../../../workers/lesions/body/body.ts'
import type { Spacing } from '../../../workers/lesions/body/diameters.ts'
import { boxAround } from '../../../workers/lesions/body/sample.ts'
import { spacingOf } from '../measured/outlined-slices.ts'
import { heightOf } from '../measured/slice-heights.ts'
import type { Stack } from '../measured/stack.ts'

export type PlacedLesion = {
  readonly slices: readonly LesionSlice[]
  readonly spacing: Spacing
  /** Where the first slice of the stack would begin if all slices were as high as those of the lesion. It is 0 if they are. */
  readonly start: number
}

/** Answers undefined if the lesion has no outlines or nothing can be measured in the stack. */
export function placedIn(stack: Stack, slices: readonly LesionSlice[]): PlacedLesion | undefined {
  const spacing = spacingOf(stack, slices)
  const { spacingMm, positionsMm } = stack
  const first = slices[0]?.slice
  if (!spacing || !spacingMm || first === undefined) return undefined
  const below = positionsMm && first > 0 ? heightOf({ spacingMm, positionsMm }, 0, first - 1) : first * spacing.slice
  return { slices, spacing, start: below - first * spacing.slice }
}

type Box = readonly [from: Vector3, to: Vector3]

function boxOf({ slices, spacing: { column, row, slice }, start }: PlacedLesion): Box {
  const { x, y, width, height } = boxAround(slices.map(({ region }) => region))
  return [
    [x * column, y * row, slices[0]!.slice * slice + start],
    [(x + width) * column, (y + height) * row, (slices.at(-1)!.slice + 1) * slice + start],
  ]
}

const boxOfAll = (lesions: readonly PlacedLesion[]): Box =>
  lesions.map(boxOf).reduce(([from, to], [otherFrom, otherTo]) => [
    from.map((at, axis) => Math.min(at, otherFrom[axis]!)) as unknown as Vector3, to.map((at, axis) => Math.max(at, otherTo[axis]!)) as unknown as Vector3,
  ])

/** The centre and the radius of a sphere around the lesions. They stay in the picture however they are turned. */
export function spaceOf(lesions: readonly PlacedLesion[]): { readonly middle: Vector3; readonly reach: number } {
  const [from, to] = boxOfAll(lesions)
  return { middle: midpoint(from, to), reach: distanceBetween(from, to) / 2 }
}

/** The distance from `middle` to the farthest point of the lines. */
export function radiusOf(lines: readonly (readonly Vector3[])[], middle: Vector3): number {
  let radius = 0
  for (const line of lines) for (const point of line) radius = Math.max(radius, distanceBetween(point, middle))
  return radius
}

/** A plane in the space of the stack. */
export type StackPlane = { readonly point: Vector3; readonly normal: Vector3 }

/** The corners of a part of the plane as large as the lesions. It may lie beside them. */
export function planeCorners(lesions: readonly PlacedLesion[], { point, normal }: StackPlane): readonly Vector3[] {
  const [from, to] = boxOfAll(lesions)
  // The sides of the box that the plane does not run along are moved onto it.
  const across = normal.map(Math.abs).reduce((most, size, axis, sizes) => (size > sizes[most]! ? axis : most), 0)
  const [u, v] = [0, 1, 2].filter((axis) => axis !== across) as [number, number]
  return [[from[u]!, from[v]!], [to[u]!, from[v]!], [to[u]!, to[v]!], [from[u]!, to[v]!]].map(([atU, atV]) => {
    const corner = [...point] as [number, number, number]
    corner[u] = atU!
    corner[v] = atV!
    corner[across] = point[across]! - (normal[u]! * (atU! - point[u]!) + normal[v]! * (atV! - point[v]!)) / normal[across]!
    return corner
  })
}
