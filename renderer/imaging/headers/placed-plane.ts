import type { InstancePlane } from '#shared/geometry/planes.ts'
import { cross } from '#shared/geometry/vectors.ts'
import { headerOfImage } from './image-header.ts'
import type { ImageId } from './image-id.ts'
import { isPlacedInPatient, planeOfImage } from './pixel-geometry.ts'

/** The UID of the space in which the image has its position. Absent where the file names none. */
export function frameOfReferenceOf(imageId: ImageId): string | undefined {
  const uid = headerOfImage(imageId)?.FrameOfReferenceUID
  return (typeof uid === 'string' && uid.trim()) || undefined
}

/** Whether positions of two frames of reference can be compared. An unknown frame of reference may be the same as any other. */
export const mayShareSpace = (a: string | undefined, b: string | undefined): boolean => !a || !b || a === b

/** The plane of the image in the patient. Absent where the file does not state it. */
export function placedPlaneOf(imageId: ImageId): InstancePlane | undefined {
  const plane = isPlacedInPatient(imageId) ? planeOfImage(imageId) : undefined
  return plane && { ipp: plane.origin, normal: cross(plane.rowDirection, plane.columnDirection) }
}
