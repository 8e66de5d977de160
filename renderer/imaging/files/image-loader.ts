/** Decodes images and keeps them in the toolkit's cache. */
import { cache, registerImageLoader, type Types } from '@cornerstonejs/core'
import { decodeBeside } from '../decoding/decode-pool.ts'
import { assertShowable, frameLayoutOf } from '../decoding/frame-layout.ts'
import { UnreadableImageError } from '../decoding/unreadable-image.ts'
import { headerOfImage } from '../headers/image-header.ts'
import { frameIndexOf, type ImageId } from '../headers/image-id.ts'
import { paletteOf } from '../headers/lookup-table.ts'
import { modalityMappingOf } from '../headers/modality-mapping.ts'
import { decodedImage } from './decoded-image.ts'
import { dropStoredPixels, readPixels, withWholeFile } from './image-ids.ts'

/** Graphics cards draw nothing, without any error, for an image with a longer side. */
const LONGEST_SIDE = 16_384

/** The images that are being decoded, each as often as somebody has asked for it. */
const askedFor: ImageId[] = []

const isAskedForOnce = (imageId: ImageId) => askedFor.indexOf(imageId) === askedFor.lastIndexOf(imageId)

async function readAndDecode(imageId: ImageId): Promise<Types.IImage> {
  askedFor.push(imageId)
  try {
    return await withWholeFile(imageId, () => decode(imageId))
  } finally {
    askedFor.splice(askedFor.indexOf(imageId), 1)
  }
}

async function decode(imageId: ImageId): Promise<Types.IImage> {
  const pixels = await readPixels(imageId)
  const header = headerOfImage(imageId)
  if (!pixels || !header) throw new UnreadableImageError('noPixels', `No pixel data in ${imageId}`)
  const layout = frameLayoutOf(header, pixels)
  assertShowable(layout)
  const palette = layout.photometric === 'PALETTE COLOR' ? paletteOf(header) : undefined
  const mapping = modalityMappingOf(header)
  const kind = { compression: pixels.compression, layout, mapping, palette }
  const frame = await decodeBeside(kind, () => {
    // The decoder may get the memory of the file, so whoever asks from now on reads the file again.
    dropStoredPixels(imageId)
    return pixels.frame(layout, frameIndexOf(imageId), isAskedForOnce(imageId))
  })
  if (Math.max(layout.rows, layout.columns) > LONGEST_SIDE) {
    throw new UnreadableImageError('tooLarge', `An image of ${layout.columns} x ${layout.rows} pixels`)
  }
  return decodedImage(imageId, { frame, layout, mapping, header })
}

/** The toolkit may also ask for an image whose file has given its memory back. The file is then read again. */
export function registerFileImageLoader(): void {
  registerImageLoader('dicomfile', (imageId) => ({
    promise: readAndDecode(imageId) as Promise<Types.IImage & Record<string, unknown>>,
  }))
}

/** The decoded image without putting it into the cache, where it would take room from images that are shown. */
export async function decodeWithoutCaching(imageId: ImageId): Promise<Types.IImage> {
  return cache.getImageLoadObject(imageId)?.promise ?? readAndDecode(imageId)
}

/** The decoded image for somebody who needs it alone. It does not stay in the cache. */
export async function takeImage(imageId: ImageId): Promise<Types.IImage> {
  const image = await decodeWithoutCaching(imageId)
  if (cache.getImageLoadObject(imageId) && !image.sharedCacheKey) cache.removeImageLoadObject(imageId, { force: true })
  return image
}

/** The decoded image, from the cache if it is there. */
export async function loadImage(imageId: ImageId): Promise<Types.IImage> {
  const underWay = cache.getImageLoadObject(imageId)
  if (underWay) return underWay.promise
  const promise = readAndDecode(imageId)
  // The toolkit's own function for loading leaves the rejection of this step unhandled.
  await cache.putImageLoadObject(imageId, { promise })
  return promise
}

export function isImageLoaded(imageId: ImageId): boolean {
  return cache.isLoaded(imageId)
}

/** How many images as large as this one fit into the cache that all cells share. */
export function imagesThatFit(like: ImageId): number {
  const bytes = cache.getImage(like)?.sizeInBytes
  return bytes ? Math.floor(cache.getMaxCacheSize() / bytes) : Infinity
}
