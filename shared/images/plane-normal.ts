import type { Vector3 } from './instance-record.ts'

const SHORTEST = 1e-8

/**
 * The normal of an image's plane, of length 1: row direction × column direction. Answers undefined where the two span
 * no plane.
 */
export function planeNormalFromIop(orientation: readonly number[]): Vector3 | undefined {
  const [rx = NaN, ry = NaN, rz = NaN, cx = NaN, cy = NaN, cz = NaN] = orientation
  const x = ry * cz - rz * cy
  const y = rz * cx - rx * cz
  const z = rx * cy - ry * cx
  const length = Math.sqrt(x * x + y * y + z * z)
  return length >= SHORTEST && length < Infinity ? [x / length, y / length, z / length] : undefined
}
