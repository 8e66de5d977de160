/** Converts samples to the numbers that they stand for: with their sign, and without what a scanner keeps in the other bits. */
import type { FrameLayout } from './frame-layout.ts'
import type { Samples } from './native-samples.ts'

export type StoredValues = Samples | Int8Array<ArrayBuffer> | Int16Array<ArrayBuffer> | Int32Array<ArrayBuffer>

const SIGNED = { 1: Int8Array, 2: Int16Array, 4: Int32Array } as const

/** Changes the samples in place and answers the same memory. */
export function storedValues(samples: Samples, { kind, bitsStored, highBit, isSigned }: FrameLayout): StoredValues {
  if (kind !== 'integer') return samples
  const width = samples.BYTES_PER_ELEMENT as keyof typeof SIGNED
  const values = isSigned ? new SIGNED[width](samples.buffer, samples.byteOffset, samples.length) : samples
  if (bitsStored === width * 8) return values
  const above = 31 - highBit
  const below = 32 - bitsStored
  if (isSigned) for (let at = 0; at < values.length; at++) values[at] = (values[at]! << above) >> below
  else for (let at = 0; at < values.length; at++) values[at] = (values[at]! << above) >>> below
  return values
}

/** The least and the greatest number that can be stored. */
export function storedRange({ bitsStored, isSigned }: FrameLayout): readonly [number, number] {
  return isSigned ? [-(2 ** (bitsStored - 1)), 2 ** (bitsStored - 1) - 1] : [0, 2 ** bitsStored - 1]
}

/** Whether some whole numbers among these are too long for pixels, which are rounded to 24 bits where they need more than 16. */
export const hasMoreDigits = (values: StoredValues): boolean =>
  (values instanceof Uint32Array || values instanceof Int32Array) && values.some((value) => Math.fround(value) !== value)
