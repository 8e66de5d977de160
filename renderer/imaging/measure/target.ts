import { cache, utilities } from '@cornerstonejs/core'
import type { ImageId } from '../headers/image-id.ts'

/** Speaks for a volume's modality and the size of its pixels. Computed slices belong to no file, and have no header. */
export function imageLike(volumeId: string): ImageId | undefined {
  const volume = cache.getVolume(volumeId)
  return (volume?.additionalDetails?.like as ImageId | undefined) ?? volume?.imageIds[0]
}

/** The toolkit's tools keep their figures under what they belong to: an image, or a volume. */
export function imageOfTarget(target: string): ImageId {
  const [, imageId] = /^imageId:(.*)$/.exec(target) ?? []
  return imageId ?? imageLike(utilities.getVolumeId(target)) ?? ''
}
