import { SAME_POSITION_MM } from '#shared/geometry/slices/slice-limits.ts'
import type { Vector3 } from '#shared/geometry/vectors.ts'

/** +1 steps forward through the stack, -1 back. */
export type SliceDelta = 1 | -1

/**
 * Which step the "up" button takes: toward the head in an axial stack, whichever way it is ordered; back in every
 * other stack. Positions are those of the first and the last image, in mm, z growing toward the head.
 */
export function upArrowSliceDelta(first: Vector3 | undefined, last: Vector3 | undefined): SliceDelta {
  if (!first || !last) return -1
  const dz = last[2] - first[2]
  const inPlane = Math.hypot(last[0] - first[0], last[1] - first[1])
  const mainlyAlongZ = Math.abs(dz) >= SAME_POSITION_MM && Math.abs(dz) > inPlane
  return mainlyAlongZ && dz > 0 ? 1 : -1
}
