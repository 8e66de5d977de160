/** Reads a frame that is not compressed as one number for each sample. Its bytes must be in little endian order. */
import { nativeFrameBits, type FrameLayout } from './frame-layout.ts'
import { UnreadableImageError } from './unreadable-image.ts'

export type Samples = Uint8Array<ArrayBuffer> | Uint16Array<ArrayBuffer> | Uint32Array<ArrayBuffer> | Float32Array<ArrayBuffer> | Float64Array<ArrayBuffer>

const ARRAY_OF = { 8: Uint8Array, 16: Uint16Array, 32: Uint32Array, 64: Float64Array } as const

/** A frame of single bits may begin within a byte, at `firstBit`. */
export function nativeSamples(bytes: Uint8Array<ArrayBuffer>, layout: FrameLayout, firstBit = 0): Samples {
  const bits = nativeFrameBits(layout)
  if (bytes.length * 8 < firstBit + bits) throw new UnreadableImageError('damaged', `${bytes.length} bytes for ${bits} bits of pixels`)
  if (layout.bitsAllocated === 1) return singleBits(bytes, firstBit, bits)

  const ArrayType = layout.kind === 'float' ? Float32Array : ARRAY_OF[layout.bitsAllocated as keyof typeof ARRAY_OF]
  const aligned = bytes.byteOffset % ArrayType.BYTES_PER_ELEMENT === 0 ? bytes : bytes.slice()
  const samples = new ArrayType(aligned.buffer, aligned.byteOffset, bits / layout.bitsAllocated)
  return layout.isHalved ? withWholeColour(samples) : samples
}

function singleBits(bytes: Uint8Array, first: number, count: number): Samples {
  const samples = new Uint8Array(count)
  for (let at = 0; at < count; at++) samples[at] = (bytes[(first + at) >> 3]! >> ((first + at) & 7)) & 1
  return samples
}

/** Gives each pixel its own colour: Y1 Y2 Cb Cr becomes Y1 Cb Cr Y2 Cb Cr. */
function withWholeColour(halved: Samples): Samples {
  const whole = new (halved.constructor as Uint8ArrayConstructor)(Math.floor(halved.length / 4) * 6)
  for (let from = 0, to = 0; to < whole.length; from += 4, to += 6) {
    whole[to] = halved[from]!
    whole[to + 3] = halved[from + 1]!
    whole[to + 1] = whole[to + 4] = halved[from + 2]!
    whole[to + 2] = whole[to + 5] = halved[from + 3]!
  }
  return whole
}

/** Puts the samples of each pixel side by side, where they came as one plane behind the other. */
export function interleaved<T extends Samples>(planes: T, count: number): T {
  const pixels = new (planes.constructor as new (length: number) => T)(planes.length)
  for (let sample = 0, from = 0; sample < count; sample++) {
    for (let to = sample; to < planes.length; to += count) pixels[to] = planes[from++]!
  }
  return pixels
}
