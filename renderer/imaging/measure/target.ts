import { cache, utilities } from '@cornerstonejs/core'
import type { ImageId } from '../headers/image-id.ts'

/**
 * The toolkit's tools keep their figures under what they belong to: an image, or a volume, which any of its images
 * can speak for.
 */
export function imageOfTarget(target: string): ImageId {
  const [, imageId] = /^imageId:(.*)$/.exec(target) ?? []
  return imageId ?? cache.getVolume(utilities.getVolumeId(target))?.imageIds[0] ?? ''
}
