import type { InstancePlane } from '#shared/geometry/planes.ts'
import { cross } from '#shared/geometry/vectors.ts'
import { headerOfImage } from './image-header.ts'
import type { ImageId } from './image-id.ts'
import { isPlacedInPatient, planeOfImage } from './pixel-geometry.ts'

/** Nothing where the file names none. */
export function frameOfReferenceOf(imageId: ImageId): string | undefined {
  const uid = headerOfImage(imageId)?.FrameOfReferenceUID
  return (typeof uid === 'string' && uid.trim()) || undefined
}

/** Places of one frame of reference mean nothing in another. An unknown one may be the same. */
export const mayShareSpace = (a: string | undefined, b: string | undefined): boolean => !a || !b || a === b

/** The plane that the image lies in; nothing where the file does not say how it lies in the patient. */
export function placedPlaneOf(imageId: ImageId): InstancePlane | undefined {
  const plane = isPlacedInPatient(imageId) ? planeOfImage(imageId) : undefined
  return plane && { ipp: plane.origin, normal: cross(plane.rowDirection, plane.columnDirection) }
}
