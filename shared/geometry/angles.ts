import { dot, lengthOf, type Vector3 } from './vectors.ts'

export const toDegrees = (radians: number): number => (radians * 180) / Math.PI

export const toRadians = (degrees: number): number => (degrees * Math.PI) / 180

/** The angle between two directions, from 0 to 180. It is not a number where one of them has no length. */
export function degreesBetween(a: Vector3, b: Vector3): number {
  const cosine = dot(a, b) / (lengthOf(a) * lengthOf(b))
  // Rounding can carry parallel directions past 1.
  return toDegrees(Math.acos(Math.min(1, Math.max(-1, cosine))))
}
