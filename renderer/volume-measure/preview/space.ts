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

/** The corners of a rectangle on a slice, as large as the lesion. */
export function sliceCorners(slices: readonly LesionSlice[], index: number, spacing: Spacing): readonly Vector3[] {
  const [[left, top], [right, bottom]] = boxOf(slices, spacing)
  const depth = (index + 0.5) * spacing.slice
  return [[left, top, depth], [right, top, depth], [right, bottom, depth], [left, bottom, depth]]
}
