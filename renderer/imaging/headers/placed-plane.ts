import type { InstancePlane } from '#shared/geometry/planes.ts'
import { cross } from '#shared/geometry/vectors.ts'
import { textOf } from './header-values.ts'
import { headerOfImage } from './image-header.ts'
import type { ImageId } from './image-id.ts'
import { isPlacedInPatient, planeOfImage } from './pixel-geometry.ts'

/** The space in which positions are measured. */
export type Space = {
  /** Its UID. Absent where the file names none. */
  readonly frameOfReference?: string | undefined
  readonly study?: string | undefined
}

export function spaceOfImage(imageId: ImageId): Space {
  const header = headerOfImage(imageId)
  return { frameOfReference: textOf(header?.FrameOfReferenceUID), study: textOf(header?.StudyInstanceUID) }
}

/** Whether positions can be compared. A space without a name may be any of its study, but on another day the patient has lain elsewhere. */
export const mayShareSpace = (a: Space, b: Space): boolean =>
  a.frameOfReference && b.frameOfReference ? a.frameOfReference === b.frameOfReference : !a.study || !b.study || a.study === b.study

/** The plane of the image in the patient. Absent where the file does not state it. */
export function placedPlaneOf(imageId: ImageId): InstancePlane | undefined {
  const plane = isPlacedInPatient(imageId) ? planeOfImage(imageId) : undefined
  return plane && { ipp: plane.origin, normal: cross(plane.rowDirection, plane.columnDirection) }
}
