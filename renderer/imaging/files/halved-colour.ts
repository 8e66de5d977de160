/**
 * Uncompressed YBR_FULL_422 stores the colour of two neighbouring pixels once: Y1 Y2 Cb Cr. The toolkit expects another
 * count of bytes and draws nothing; RGB, with three bytes for each pixel, it draws as it is.
 */
import { textOf, type ImageHeader } from '../headers/image-header.ts'

const UNCOMPRESSED = new Set(['1.2.840.10008.1.2', '1.2.840.10008.1.2.1', '1.2.840.10008.1.2.2'])

export function hasHalvedColour(header: ImageHeader): boolean {
  return textOf(header.PhotometricInterpretation) === 'YBR_FULL_422' && UNCOMPRESSED.has(textOf(header.TransferSyntaxUID))
}

export function rgbFromHalvedColour(stored: ArrayBuffer): ArrayBuffer {
  const ybr = new Uint8Array(stored)
  const rgb = new Uint8ClampedArray(Math.floor(ybr.length / 4) * 6)
  for (let from = 0, to = 0; to < rgb.length; from += 4) {
    const cb = ybr[from + 2]! - 128
    const cr = ybr[from + 3]! - 128
    for (const y of [ybr[from]!, ybr[from + 1]!]) {
      rgb[to++] = y + 1.402 * cr
      rgb[to++] = y - 0.344136 * cb - 0.714136 * cr
      rgb[to++] = y + 1.772 * cb
    }
  }
  return rgb.buffer
}
