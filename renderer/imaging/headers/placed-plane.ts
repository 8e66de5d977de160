import type { InstancePlane } from '#shared/geometry/planes.ts'
import { cross } from '#shared/geometry/vectors.ts'
import type { Space } from '#shared/studies/space.ts'
import { textOf } from './header-values.ts'
import { headerOfImage } from './image-header.ts'
import type { ImageId } from './image-id.ts'
import { isPlacedInPatient, planeOfImage } from './pixel-geometry.ts'

export function spaceOfImage(imageId: ImageId): Space {
  const header = headerOfImage(imageId)
  return { frameOfReference: textOf(header?.FrameOfReferenceUID), study: textOf(header?.StudyInstanceUID) }
}

/** The plane of the image in the patient. Absent where the file does not state it. */
export function placedPlaneOf(imageId: ImageId): InstancePlane | undefined {
  const plane = isPlacedInPatient(imageId) ? planeOfImage(imageId) : undefined
  return plane && { ipp: plane.origin, normal: cross(plane.rowDirection, plane.columnDirection) }
}
