import { cache, utilities } from '@cornerstonejs/core'
import type { ImageId } from '../headers/image-id.ts'

/**
 * An image that tells the modality and the pixel size of a volume. The computed slices of a volume belong to no file
 * and have no header.
 */
export function imageLike(volumeId: string): ImageId | undefined {
  const volume = cache.getVolume(volumeId)
  return (volume?.additionalDetails?.like as ImageId | undefined) ?? volume?.imageIds[0]
}

/**
 * The toolkit's tools store their figures under the name of an image or a volume. Answers the image, or one that stands
 * for the volume.
 */
export function imageOfTarget(target: string): ImageId {
  const [, imageId] = /^imageId:(.*)$/.exec(target) ?? []
  return imageId ?? imageLike(utilities.getVolumeId(target)) ?? ''
}
