import { SAME_POSITION_MM } from '#shared/geometry/slices/slice-limits.ts'
import type { Vector3 } from '#shared/geometry/vectors.ts'

/** A step of +1 goes forward through the stack, one of -1 back. */
export type SliceDelta = 1 | -1

/**
 * The step that the "up" button takes. In an axial stack it goes toward the head, in whichever order the images are. In all
 * other stacks it goes back. `first` and `last` are the positions of the first and last image in mm. In DICOM z grows toward
 * the head.
 */
export function upArrowSliceDelta(first: Vector3 | undefined, last: Vector3 | undefined): SliceDelta {
  if (!first || !last) return -1
  const dz = last[2] - first[2]
  const inPlane = Math.hypot(last[0] - first[0], last[1] - first[1])
  const mainlyAlongZ = Math.abs(dz) >= SAME_POSITION_MM && Math.abs(dz) > inPlane
  return mainlyAlongZ && dz > 0 ? 1 : -1
}
