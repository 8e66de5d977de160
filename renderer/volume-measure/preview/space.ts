/** Computes the space that lesions take up, in mm along the columns, rows and slices of their stack. */
import { distanceBetween, midpoint, type Vector3 } from '#shared/geometry/vectors.ts'
import type { LesionSlice } from '../../../workers/lesions/body/body.ts'
import type { Spacing } from '../../../workers/lesions/body/diameters.ts'
import { boxAround } from '../../../workers/lesions/body/sample.ts'

function boxOf(slices: readonly LesionSlice[], { column, row, slice }: Spacing): readonly [from: Vector3, to: Vector3] {
  const { x, y, width, height } = boxAround(slices.map(({ region }) => region))
  const indices = slices.map((each) => each.slice)
  return [
    [x * column, y * row, Math.min(...indices) * slice],
    [(x + width) * column, (y + height) * row, (Math.max(...indices) + 1) * slice],
  ]
}

/** The centre and the radius of a sphere around the lesions. They stay in the picture however they are turned. */
export function spaceOf(slices: readonly LesionSlice[], spacing: Spacing): { readonly middle: Vector3; readonly reach: number } {
  const [from, to] = boxOf(slices, spacing)
  return { middle: midpoint(from, to), reach: distanceBetween(from, to) / 2 }
}

/** A plane in the space of the stack. */
export type StackPlane = { readonly point: Vector3; readonly normal: Vector3 }

/** The corners of a part of the plane as large as the lesions. It may lie beside them. */
export function planeCorners(slices: readonly LesionSlice[], { point, normal }: StackPlane, spacing: Spacing): readonly Vector3[] {
  const [from, to] = boxOf(slices, spacing)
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
