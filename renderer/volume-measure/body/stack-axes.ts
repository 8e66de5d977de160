/** Converts between places in a stack of images and places in the patient. */
import { directionsOf, getInstancePlane } from '#shared/geometry/slices/slice-plane.ts'
import { along, cross, dot, minus, scaled, type Vector3 } from '#shared/geometry/vectors.ts'
import { pickDisplayableInstances } from '#shared/images/instance-predicates.ts'
import type { InstanceRecord } from '#shared/images/instance-record.ts'

/**
 * Places in a stack are written in columns, rows and slices, and the middle of the first pixel of the first slice is
 * (0.5, 0.5, 0.5). `first` is where that pixel lies in the patient. The others are the steps from one column, row or
 * slice to the next, in mm.
 */
export type StackAxes = { readonly first: Vector3; readonly column: Vector3; readonly row: Vector3; readonly slice: Vector3 }

/**
 * The step from slice to slice follows from their positions. It may run along their normal or against it, and leads a
 * little to the side where the gantry was tilted. Where the distances between slices differ, the axes are true to those
 * from `first` to `last`, which are counted from 0.
 */
export function stackAxesOf(
  instances: readonly InstanceRecord[],
  spacingMm: number | undefined,
  { first = 0, last = Infinity }: { readonly first?: number; readonly last?: number } = {},
): StackAxes | undefined {
  const images = pickDisplayableInstances(instances)
  const placed = images.flatMap((image, index) => (index >= first && index <= last && getInstancePlane(image) ? [{ image, index }] : []))
  const [start, end] = [placed[0], placed.at(-1)]
  const [rowMm, columnMm] = start?.image.pixelSpacing ?? []
  if (!start || !end || !spacingMm || !(rowMm! > 0 && columnMm! > 0)) return undefined
  const [rowDirection, columnDirection] = directionsOf(start.image.imageOrientationPatient!)
  const { ipp, normal } = getInstancePlane(start.image)!
  const count = end.index - start.index
  const way = minus(end.image.imagePositionPatient!, ipp)
  const slice = count === 0 ? scaled(normal, spacingMm) : scaled(way, 1 / count)
  return {
    first: along(ipp, [-start.index, slice]),
    column: scaled(rowDirection, columnMm!),
    row: scaled(columnDirection, rowMm!),
    slice,
  }
}

export const placeInPatient = ({ first, column, row, slice }: StackAxes, [x, y, k]: Vector3): Vector3 =>
  along(first, [x - 0.5, column], [y - 0.5, row], [k - 0.5, slice])

export function placeInStack({ first, column, row, slice }: StackAxes, point: Vector3): Vector3 {
  const way = minus(point, first)
  // With a tilted gantry, the step from slice to slice is not at right angles to the slice. So distances are measured
  // at right angles to the two other steps.
  const [besideColumn, besideRow, besideSlice] = [cross(row, slice), cross(slice, column), cross(column, row)]
  return [
    dot(way, besideColumn) / dot(column, besideColumn) + 0.5, dot(way, besideRow) / dot(row, besideRow) + 0.5, dot(way, besideSlice) / dot(slice, besideSlice) + 0.5,
  ]
}
