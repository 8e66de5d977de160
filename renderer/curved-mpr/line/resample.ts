/** Points at even steps along a line. */
import { along, distanceBetween, lengthOf, minus, type Vector3 } from '#shared/geometry/vectors.ts'

/** A segment shorter than this has no direction. */
const DEGENERATE_MM = 1e-6

/**
 * Points one step apart, measured along the line and around its corners. The end of the line is added if it lies more
 * than a quarter of a step behind the last of them.
 */
export function resamplePolyline(points: readonly Vector3[], stepMm: number): readonly Vector3[] {
  const [first] = points
  if (!first) return []
  const sampled = [first]
  /** The length of line between the last point that was added and the start of this segment. */
  let carry = 0
  for (const [index, from] of points.slice(0, -1).entries()) {
    const way = minus(points[index + 1]!, from)
    const length = lengthOf(way)
    if (length < DEGENERATE_MM) continue
    let distance = stepMm - carry
    for (; distance < length; distance += stepMm) sampled.push(along(from, [distance / length, way]))
    carry = length - (distance - stepMm)
    if (carry < DEGENERATE_MM) carry = 0
  }
  const last = points.at(-1)!
  return distanceBetween(last, sampled.at(-1)!) > stepMm / 4 ? [...sampled, last] : sampled
}
