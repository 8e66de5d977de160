/** Finds where the voxels of a volume lie in the patient. */
import { ROUNDING_MM, SAME_DIRECTION_COSINE } from '#shared/geometry/slices/slice-limits.ts'
import { directionsOf, planeNormalFromIop } from '#shared/geometry/slices/slice-plane.ts'
import { areEvenlySpaced, placesOfEvenSlices } from '#shared/geometry/slices/slice-spacing.ts'
import type { SliceGeometry, TiltGrid } from '#shared/geometry/slices/tilt-plan.ts'
import { along, distanceBetween, dot, lengthOf, minus, scaled } from '#shared/geometry/vectors.ts'
import type { VolumeGrid } from '#shared/geometry/volume-grid.ts'

/** How far two spacings may differ, as a share: files round the same spacing in different ways. */
const SAME_SPACING = 0.005
/** A slice that lies further than this beside the line from the first slice to the last shows another part of the body. */
const MOST_BESIDE_MM = 2
/** The rounding of their positions alone may put the last slice this far beside the first. */
const ROUNDED_BESIDE_MM = Math.sqrt(3) * ROUNDING_MM

export type SliceStack = {
  readonly grid: VolumeGrid
  /** The slices from the lowest to the highest. */
  readonly order: readonly number[]
  /** Set where the distances between slices differ: where each slice of the grid lies among them, counted in this order. */
  readonly places?: readonly number[]
}

/**
 * The grid of slices that lie straight behind each other. Answers undefined where they make no volume: where planes are not
 * parallel, images differ in size or lie beside each other, or gaps are too uneven.
 */
export function gridOfSlices(slices: readonly SliceGeometry[]): SliceStack | undefined {
  const [first] = slices
  const normal = first && planeNormalFromIop(first.iop)
  if (!first || !normal || slices.length < 2) return undefined
  const isLikeFirst = ({ iop, rows, columns, pixelSpacing }: SliceGeometry) =>
    rows === first.rows &&
    columns === first.columns &&
    pixelSpacing.every((mm, axis) => Math.abs(mm / first.pixelSpacing[axis]! - 1) <= SAME_SPACING) &&
    dot(planeNormalFromIop(iop) ?? [0, 0, 0], normal) > SAME_DIRECTION_COSINE
  const heights = slices.map(({ ipp }) => dot(ipp, normal))
  const order = heights.map((_, index) => index).toSorted((a, b) => heights[a]! - heights[b]!)
  const sorted = order.map((index) => heights[index]!)
  const reach = sorted.at(-1)! - sorted[0]!
  if (!slices.every(isLikeFirst) || !areEvenlySpaced(sorted)) return undefined
  const { rows, columns, pixelSpacing: [rowSpacing, columnSpacing] } = first
  const [lowest, highest] = [slices[order[0]!]!.ipp, slices[order.at(-1)!]!.ipp]
  const way = minus(highest, lowest)
  const besideWay = ({ ipp }: SliceGeometry) => distanceBetween(ipp, along(lowest, [(dot(ipp, normal) - sorted[0]!) / reach, way]))
  if (slices.some((slice) => besideWay(slice) > MOST_BESIDE_MM)) return undefined
  const beside = along(way, [-reach, normal])
  const grid: VolumeGrid = {
    columns, rows, slices: slices.length,
    // In a series with a tilted gantry each slice lies further beside the first. The grid is placed so that the middle
    // slice is where it was taken.
    origin: along(lowest, [0.5, way], [-reach / 2, normal]),
    spacing: [columnSpacing, rowSpacing, reach / (slices.length - 1)],
    direction: [...directionsOf(first.iop), normal],
    ...(lengthOf(beside) > ROUNDED_BESIDE_MM && { lean: scaled(beside, 1 / reach) }),
  }
  const places = placesOfEvenSlices(sorted)
  return { grid, order, ...(places && { places }) }
}

export function gridOfTiltPlan({ outCols, outRows, order, outOrigin, spacing, direction }: TiltGrid): VolumeGrid {
  return { columns: outCols, rows: outRows, slices: order.length, origin: outOrigin, spacing, direction }
}
