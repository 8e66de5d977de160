/** Reads the attributes of a header, in whichever form the toolkit holds them. */

import { isPixelSize } from '#shared/geometry/pixel-size.ts'

/**
 * The attributes of one frame under their DICOM keywords. Numbers may be texts. An attribute that may have several
 * values is a list.
 */
export type ImageHeader = Readonly<Record<string, unknown>>

/** Graphics cannot reckon with larger numbers, nor with smaller ones. They stand only in damaged headers. */
const [MOST, LEAST] = [1e20, 1e-20]

/** All numbers of an attribute, whether it holds one value or a list. */
export function numbersOf(value: unknown): number[] {
  if (typeof value === 'number') return Math.abs(value) < MOST ? [Math.abs(value) < LEAST ? 0 : value] : []
  if (typeof value === 'string') return value.split('\\').flatMap((part) => (part.trim() ? numbersOf(Number(part)) : []))
  // The toolkit gives lists as arrays, as typed arrays, or as objects that only resemble one.
  const isListLike = typeof value === 'object' && value !== null && typeof (value as ArrayLike<unknown>).length === 'number'
  return isListLike ? Array.from(value as ArrayLike<unknown>).flatMap(numbersOf) : []
}

/** The first two values. Answers undefined unless both can be the side of a pixel. */
export function positivePair(value: unknown): readonly [number, number] | undefined {
  const [first = 0, second = 0] = numbersOf(value)
  return isPixelSize(first) && isPixelSize(second) ? [first, second] : undefined
}

/** The text of an attribute. Where a file gives several, the first counts. */
export function textOf(value: unknown): string {
  const text: unknown = Array.isArray(value) ? value[0] : value
  return typeof text === 'string' ? text.trim() : ''
}

/**
 * Corrects the sign of a number of 16 bits. Where the type of an attribute depends on the pixels, the toolkit may take
 * a number below zero for a large one.
 */
export const signedWord = (value: number, mayBeNegative: boolean): number => (mayBeNegative && value > 0x7fff ? value - 0x10000 : value)
