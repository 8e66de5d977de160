/** The room that lesions take, in mm along the columns, rows and slices of their stack. */
import { distanceBetween, midpoint, type Vector3 } from '#shared/geometry/vectors.ts'
import type { LesionSlice } from '../../../workers/lesions/body/body.ts'
import type { Spacing } from '../../../workers/lesions/body/diameters.ts'
import { boxAround } from '../../../workers/lesions/body/sample.ts'

function boxOf(slices: readonly LesionSlice[], { column, row, slice }: Spacing): readonly [from: Vector3, to: Vector3] {
  const { x, y, width, height } = boxAround(slices.map(({ region }) => region))
  const places = slices.map((each) => each.slice)
  return [
    [x * column, y * row, Math.min(...places) * slice],
    [(x + width) * column, (y + height) * row, (Math.max(...places) + 1) * slice],
  ]
}

/** What a picture has to hold so that the lesions can be turned in it. */
export function spaceOf(slices: readonly LesionSlice[], spacing: Spacing): { readonly middle: Vector3; readonly reach: number } {
  const [from, to] = boxOf(slices, spacing)
  return { middle: midpoint(from, to), reach: distanceBetween(from, to) / 2 }
}

/** As much of a slice as the lesion is wide, in its middle. */
export function sliceCorners(slices: readonly LesionSlice[], index: number, spacing: Spacing): readonly Vector3[] {
  const [[left, top], [right, bottom]] = boxOf(slices, spacing)
  const depth = (index + 0.5) * spacing.slice
  return [[left, top, depth], [right, top, depth], [right, bottom, depth], [left, bottom, depth]]
}
