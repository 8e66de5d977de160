/** How to read the attributes of a header, whichever way the toolkit holds them. */

/**
 * The attributes under their DICOM keywords, as they hold for this frame. Numbers may be texts; an attribute that
 * may have several values is a list.
 */
export type ImageHeader = Readonly<Record<string, unknown>>

/** All values of an attribute that are numbers, whether it holds one or a list. */
export function numbersOf(value: unknown): number[] {
  if (typeof value === 'number') return Number.isFinite(value) ? [value] : []
  if (typeof value === 'string') return value.split('\\').flatMap((part) => (part.trim() ? numbersOf(Number(part)) : []))
  // The toolkit gives lists as arrays, typed arrays, or objects that only look like one.
  const isListLike = typeof value === 'object' && value !== null && typeof (value as ArrayLike<unknown>).length === 'number'
  return isListLike ? Array.from(value as ArrayLike<unknown>).flatMap(numbersOf) : []
}

/** The first two values, where both are above 0. */
export function positivePair(value: unknown): readonly [number, number] | undefined {
  const [first = 0, second = 0] = numbersOf(value)
  return first > 0 && second > 0 ? [first, second] : undefined
}

export const textOf = (value: unknown): string => (typeof value === 'string' ? value.trim() : '')

/** Where the kind of an attribute depends on the pixels, the toolkit may take a number below zero for a large one. */
export const signedWord = (value: number, mayBeNegative: boolean): number => (mayBeNegative && value > 0x7fff ? value - 0x10000 : value)
