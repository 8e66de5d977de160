import type { Vector3 } from '#shared/instance-record.ts'

const toward = (from: Vector3, to: Vector3): Vector3 => [to[0] - from[0], to[1] - from[1], to[2] - from[2]]

export const distance = (a: Vector3, b: Vector3): number => Math.hypot(...toward(a, b))

type Line = readonly [from: Vector3, to: Vector3]

/** 0 to 180. Not a number where a line has no length. */
export function degreesBetween(one: Line, other: Line): number {
  const [a, b] = [toward(...one), toward(...other)]
  const cosine = (a[0] * b[0] + a[1] * b[1] + a[2] * b[2]) / (Math.hypot(...a) * Math.hypot(...b))
  // Rounding can carry parallel lines past 1.
  return (Math.acos(Math.min(1, Math.max(-1, cosine))) * 180) / Math.PI
}
