/** Decoding of images, on top of the toolkit's cache. */
import { cache, registerImageLoader, type Types } from '@cornerstonejs/core'
import { decodeBeside } from '../decoding/decode-pool.ts'
import { assertShowable, frameLayoutOf } from '../decoding/frame-layout.ts'
import { UnreadableImageError } from '../decoding/unreadable-image.ts'
import { headerOfImage } from '../headers/image-header.ts'
import type { ImageId } from '../headers/image-id.ts'
import { paletteOf } from '../headers/lookup-table.ts'
import { modalityMappingOf } from '../headers/modality-mapping.ts'
import { decodedImage } from './decoded-image.ts'
import { dropStoredPixels, frameIndexOf, readPixels } from './image-ids.ts'

/** Graphics draw nothing that is longer, without a word. */
const LONGEST_SIDE = 16_384

async function readAndDecode(imageId: ImageId): Promise<Types.IImage> {
  const pixels = await readPixels(imageId)
  const header = headerOfImage(imageId)
  if (!pixels || !header) throw new UnreadableImageError('noPixels', `No pixel data in ${imageId}`)
  const layout = frameLayoutOf(header, pixels)
  assertShowable(layout)
  const palette = layout.photometric === 'PALETTE COLOR' ? paletteOf(header) : undefined
  const mapping = modalityMappingOf(header)
  const kind = { compression: pixels.compression, layout, mapping, palette }
  const frame = await decodeBeside(kind, () => pixels.frame(layout, frameIndexOf(imageId)))
  dropStoredPixels(imageId)
  if (Math.max(layout.rows, layout.columns) > LONGEST_SIDE) {
    throw new UnreadableImageError('unsupported', `An image of ${layout.columns} x ${layout.rows} pixels`)
  }
  return decodedImage(imageId, { frame, layout, mapping, header })
}

/** The toolkit, too, may ask for an image whose file has given its bytes back: it is read again. */
export function registerFileImageLoader(): void {
  registerImageLoader('dicomfile', (imageId) => ({
    promise: readAndDecode(imageId) as Promise<Types.IImage & Record<string, unknown>>,
  }))
}

/** The image for one look at it: it takes no place in the cache from those that stay. */
export async function decodeForOneLook(imageId: ImageId): Promise<Types.IImage> {
  return cache.getImageLoadObject(imageId)?.promise ?? readAndDecode(imageId)
}

/** The decoded image, from the cache when it is there. */
export async function loadImage(imageId: ImageId): Promise<Types.IImage> {
  const underWay = cache.getImageLoadObject(imageId)
  if (underWay) return underWay.promise
  const promise = readAndDecode(imageId)
  // The toolkit's own function leaves the rejection of this step unhandled.
  await cache.putImageLoadObject(imageId, { promise })
  return promise
}

export function isImageLoaded(imageId: ImageId): boolean {
  return cache.isLoaded(imageId)
}

/** How many images as large as this one the cells may hold between them without pushing each other out. */
export function imagesThatFit(like: ImageId): number {
  const bytes = cache.getImage(like)?.sizeInBytes
  return bytes ? Math.floor(cache.getMaxCacheSize() / bytes) : Infinity
}
