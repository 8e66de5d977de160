/**
 * Old scanners keep graphics in the bits above those of an unsigned pixel. The toolkit takes them for part of the value,
 * which leaves next to nothing of the image's contrast.
 */
import { numbersOf, textOf, type ImageHeader } from '../headers/image-header.ts'

const LITTLE_ENDIAN = new Set(['1.2.840.10008.1.2', '1.2.840.10008.1.2.1'])

/** The bits of a 16-bit pixel that hold its value; undefined where the toolkit reads them well by itself. */
export function usedBits(header: ImageHeader): number | undefined {
  const [allocated] = numbersOf(header.BitsAllocated)
  const [stored = 16] = numbersOf(header.BitsStored)
  const [highBit] = numbersOf(header.HighBit)
  const [signed] = numbersOf(header.PixelRepresentation)
  const isPlain = LITTLE_ENDIAN.has(textOf(header.TransferSyntaxUID)) && highBit === stored - 1
  return isPlain && allocated === 16 && stored < 16 && !signed ? (1 << stored) - 1 : undefined
}

export function clearUnusedBits(frame: ArrayBuffer, used: number): void {
  const pixels = new Uint16Array(frame, 0, frame.byteLength >> 1)
  for (let index = 0; index < pixels.length; index++) pixels[index]! &= used
}
