/**
 * Finds the image of a series that lies nearest to a point or an image of another series. Indexes count the images of
 * the stack from 0, unless they say otherwise.
 */
import { getInstanceFrameCount, pickDisplayableInstances } from '../../images/instance-predicates.ts'
import type { InstanceRecord } from '../../images/instance-record.ts'
import type { Vector3 } from '../vectors.ts'
import { planesParallel, signedDistanceToPlane } from '../planes.ts'
import { getInstancePlane, hasValidPlaneGeometry } from './slice-plane.ts'

/** The first of equally near images. Answers 0 where no image has a distance. */
function indexOfNearest(instances: readonly InstanceRecord[], distanceOf: (instance: InstanceRecord) => number): number {
  let nearest = 0
  let least = Infinity
  for (const [index, instance] of instances.entries()) {
    const distance = Math.abs(distanceOf(instance))
    if (!(distance < least)) continue
    nearest = index
    least = distance
  }
  return nearest
}

/** Turns the index of a displayable instance into that of its first image on the stack, where each frame counts as an image. */
function stackImageIndexOf(images: readonly InstanceRecord[], displayable: number): number {
  return images.slice(0, displayable).reduce((sum, image) => sum + getInstanceFrameCount(image), 0)
}

/** The image nearest to the plane of an image of another series. Only images parallel to that plane count. */
export function findNearestStackImageIndex(instances: readonly InstanceRecord[], planePoint: Vector3, normal: Vector3): number {
  const images = pickDisplayableInstances(instances)
  const distanceOf = (image: InstanceRecord) => {
    const plane = hasValidPlaneGeometry(image) ? getInstancePlane(image) : undefined
    return plane && planesParallel(plane.normal, normal) ? signedDistanceToPlane(plane.ipp, planePoint, normal) : NaN
  }
  return stackImageIndexOf(images, indexOfNearest(images, distanceOf))
}

/** The image whose plane passes nearest to the point. */
export function findNearestStackImageIndexForPatientPoint(instances: readonly InstanceRecord[], point: Vector3): number {
  const images = pickDisplayableInstances(instances)
  const distanceOf = (image: InstanceRecord) => {
    const plane = getInstancePlane(image)
    return plane ? signedDistanceToPlane(point, plane.ipp, plane.normal) : NaN
  }
  return stackImageIndexOf(images, indexOfNearest(images, distanceOf))
}

/** The index of the displayable instance that holds the image of the stack. Beyond the end it is that of the last instance. */
export function displayableIndexForStackImageIndex(instances: readonly InstanceRecord[], stackImageIndex: number): number {
  const images = pickDisplayableInstances(instances)
  let left = Math.max(0, stackImageIndex)
  for (const [index, image] of images.entries()) {
    const frames = getInstanceFrameCount(image)
    if (left < frames) return index
    left -= frames
  }
  return Math.max(0, images.length - 1)
}
