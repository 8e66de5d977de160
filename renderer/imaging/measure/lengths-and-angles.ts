import type { Vector3 } from '#shared/images/instance-record.ts'
import { dot, minus } from '#shared/geometry/vectors.ts'

export const distance = (a: Vector3, b: Vector3): number => Math.hypot(...minus(a, b))

type Line = readonly [from: Vector3, to: Vector3]

/** The angle from 0 to 180 degrees. Answers NaN where a line has no length. */
export function degreesBetween(one: Line, other: Line): number {
  const [a, b] = [minus(one[1], one[0]), minus(other[1], other[0])]
  const cosine = dot(a, b) / (Math.hypot(...a) * Math.hypot(...b))
  // Rounding can carry the cosine of parallel lines beyond 1.
  return (Math.acos(Math.min(1, Math.max(-1, cosine))) * 180) / Math.PI
}
