/** Decoding of images, on top of the toolkit's own loader and cache. */
import { cache, registerImageLoader, utilities, type Types } from '@cornerstonejs/core'
import { wadouri } from '@cornerstonejs/dicom-image-loader'
import { headerOfImage } from '../headers/image-header.ts'
import type { ImageId } from '../headers/image-id.ts'
import { firstAnswer } from './first-answer.ts'
import { dropStoredPixels, ensureFileRead } from './image-ids.ts'
import { correctTwelveBitJpeg, isTwelveBitJpeg } from './twelve-bit-jpeg.ts'
import { UnreadableImageError } from './unreadable-image.ts'
import { initialRange } from '../headers/voi.ts'

type LoaderOptions = Parameters<typeof wadouri.loadImageFromNaturalizedMetadata>[1]

/** The decoder picks a type for the values it sees: in one without a sign, values that are corrected to below zero turn white. */
const SIGNED_PIXELS = { targetBuffer: { type: 'Float32Array' } } as LoaderOptions

async function decode(imageId: ImageId, options?: LoaderOptions): Promise<Types.IImage> {
  const image = (await firstAnswer(() => wadouri.loadImageFromNaturalizedMetadata(imageId, options).promise)) as Types.IImage & { data?: unknown }
  // The loader hangs the whole file on the image, which would outlive the release of the file.
  delete image.data
  return image
}

async function readAndDecode(imageId: ImageId, options?: LoaderOptions): Promise<Types.IImage> {
  await ensureFileRead(imageId)
  const header = headerOfImage(imageId) ?? {}
  if (!('PixelData' in header || 'FloatPixelData' in header)) {
    throw new UnreadableImageError('noPixels', `No pixel data in ${imageId}`)
  }
  const isOff = isTwelveBitJpeg(header)
  const image = await decode(imageId, isOff ? { ...options, ...SIGNED_PIXELS } : options).catch((error: unknown) => {
    throw new UnreadableImageError('damaged', error)
  })
  if (isOff) correctTwelveBitJpeg(image)
  // The toolkit draws a new stack once with the window it finds here. From one of no width it would make a grey scale
  // that is upside down, and keep it.
  const range = initialRange(imageId, image)
  if (range) Object.assign(image, utilities.windowLevel.toWindowLevel(range.lower, range.upper))
  dropStoredPixels(imageId)
  return image
}

/** Takes the place of the toolkit's loader, so that a file whose bytes were given back is read again. */
export function registerFileImageLoader(): void {
  registerImageLoader('dicomfile', (imageId, options) => ({
    promise: readAndDecode(imageId, options as LoaderOptions) as Promise<Types.IImage & Record<string, unknown>>,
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
