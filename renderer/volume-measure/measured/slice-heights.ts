/** Computes how much height each slice of a stack stands for. A slice reaches halfway to its neighbours. */
import { ROUNDING_MM } from '#shared/geometry/slices/slice-limits.ts'
import { getInstancePlane } from '#shared/geometry/slices/slice-plane.ts'
import { dot } from '#shared/geometry/vectors.ts'
import { pickDisplayableInstances } from '#shared/images/instance-predicates.ts'
import type { InstanceRecord } from '#shared/images/instance-record.ts'

/**
 * Answers the distance of each image from the first one, in mm. Answers undefined if the distances are even, and if the
 * images are not in the order of their positions.
 */
export function unevenPositionsOf(instances: readonly InstanceRecord[], spacingMm: number): readonly number[] | undefined {
  const planes = pickDisplayableInstances(instances).map(getInstancePlane)
  const { normal, ipp } = planes[0] ?? {}
  if (!normal) return undefined
  const positions = planes.map((plane) => (plane ? Math.abs(dot(plane.ipp, normal) - dot(ipp!, normal)) : NaN))
  const isEven = positions.every((position, index) => Math.abs(position - index * spacingMm) <= ROUNDING_MM)
  const isInOrder = positions.every((position, index) => position > (positions[index - 1] ?? -1))
  return isInOrder && !isEven ? positions : undefined
}

/** The two values that a stack has about the positions of its slices. */
type SliceHeights = { readonly spacingMm: number; readonly positionsMm?: readonly number[] }

/** The distance from the middle of one slice to that of a later one, in mm. */
export const gapBetween = ({ positionsMm, spacingMm }: SliceHeights, from: number, to: number): number =>
  positionsMm ? positionsMm[to]! - positionsMm[from]! : (to - from) * spacingMm

/** The height of one slice, or of all slices from the first to the last, in mm. */
export function heightOf(heights: SliceHeights, first: number, last = first): number {
  const { positionsMm, spacingMm } = heights
  if (!positionsMm) return (last - first + 1) * spacingMm
  // The outermost slices reach as far outwards as they do inwards.
  const end = positionsMm.length - 1
  const below = first > 0 ? gapBetween(heights, first - 1, first) : gapBetween(heights, 0, 1)
  const above = last < end ? gapBetween(heights, last, last + 1) : gapBetween(heights, end - 1, end)
  return gapBetween(heights, first, last) + (below + above) / 2
}
