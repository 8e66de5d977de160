/**
 * The toolkit's decoder of lossy JPEG with 12 bits answers every pixel 15 too high, which puts a CT up to 30 HU off.
 * See its scaling of the 8-bit offset 2056 by 4095 / 255: the part of it that only rounds grows with the rest.
 */
import type { Types } from '@cornerstonejs/core'
import { numbersOf, textOf, type ImageHeader } from '../headers/image-header.ts'

const EXTENDED_AND_PROGRESSIVE = new Set(['1.2.840.10008.1.2.4.51', '1.2.840.10008.1.2.4.53', '1.2.840.10008.1.2.4.55'])
const TOO_HIGH_BY = 15

export function isTwelveBitJpeg(header: ImageHeader): boolean {
  return EXTENDED_AND_PROGRESSIVE.has(textOf(header.TransferSyntaxUID)) && (numbersOf(header.BitsStored)[0] ?? 0) > 8
}

/** Corrects a freshly decoded image in place. */
export function correctTwelveBitJpeg(image: Types.IImage): void {
  const rescale = image.preScale?.scaled ? image.preScale.scalingParameters : undefined
  const offset = TOO_HIGH_BY * (rescale?.rescaleSlope ?? 1)
  const lowest = rescale?.rescaleIntercept ?? 0
  const pixels = image.getPixelData()
  for (let index = 0; index < pixels.length; index++) pixels[index] = Math.max(lowest, pixels[index]! - offset)
  image.minPixelValue = Math.max(lowest, image.minPixelValue - offset)
  image.maxPixelValue = Math.max(lowest, image.maxPixelValue - offset)
}
