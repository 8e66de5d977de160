/** Reads the lookup tables of a header: for values of the modality, for shades of grey, and for the colours of a palette. */
import { numbersOf, signedWord, textOf, type ImageHeader } from './header-values.ts'

export type LookupTable = {
  /**
   * The value that the first entry stands for. Lower values take the first entry, and values beyond the last entry take
   * the last one.
   */
  readonly first: number
  readonly entries: Uint8Array | Uint16Array
  /** The bits of each entry. */
  readonly bits: number
}

const BIG_ENDIAN = '1.2.840.10008.1.2.2'

/** Headers hold the entries as numbers of 16 bits, or as bytes in the byte order of the file. */
function wordsOf(header: ImageHeader, data: unknown): Uint16Array {
  const [first] = Array.isArray(data) ? data : [data]
  if (!(first instanceof ArrayBuffer)) return Uint16Array.from(numbersOf(data))
  const isBigEndian = textOf(header.TransferSyntaxUID) === BIG_ENDIAN
  const bytes = new DataView(first)
  return Uint16Array.from({ length: first.byteLength >> 1 }, (_, at) => bytes.getUint16(at * 2, !isBigEndian))
}

/**
 * Answers undefined where the header has no such table, or not all of it.
 *
 * @param mayBeNegative whether the values to be mapped may be below zero
 */
export function lookupTable(header: ImageHeader, descriptor: unknown, data: unknown, mayBeNegative: boolean): LookupTable | undefined {
  const [count, first = 0, bits = 16] = numbersOf(descriptor)
  if (count === undefined || data === undefined) return undefined
  const length = count || 0x10000
  const words = wordsOf(header, data)
  // Two entries of 8 bits may share a word of 16.
  const entries = words.length >= length ? words.subarray(0, length) : new Uint8Array(words.buffer, 0, Math.min(length, words.length * 2))
  if (entries.length < length) return undefined
  return { first: signedWord(first, mayBeNegative), entries, bits }
}

export function lookUp({ first, entries }: LookupTable, value: number): number {
  return entries[Math.min(entries.length - 1, Math.max(0, Math.round(value) - first))]!
}

/** The toolkit gives a sequence of a single item as that item. */
export function firstItem(sequence: unknown): ImageHeader | undefined {
  const item: unknown = Array.isArray(sequence) ? sequence[0] : sequence
  return typeof item === 'object' && item !== null ? (item as ImageHeader) : undefined
}

const [SINGLE, STRAIGHT, AGAIN] = [0, 1, 2]

/**
 * Expands a long palette that is stored in segments. A segment holds single entries, or a straight line to an entry, or
 * repeats earlier segments.
 */
function entriesOfSegments(words: Uint16Array, bits = 16): number[] {
  const parts = bits === 8 ? new Uint8Array(words.buffer) : words
  const entries: number[] = []
  const follow = (from: number, segments: number, mayGoBack: boolean) => {
    for (let at = from, left = segments; left > 0 && at + 2 < parts.length && entries.length <= 0xffff; left--) {
      const [kind, count = 0] = parts.subarray(at, (at += 2))
      const before = entries.at(-1) ?? 0
      if (kind === SINGLE) {
        entries.push(...parts.subarray(at, (at += count)))
      } else if (kind === STRAIGHT) {
        const step = (parts[at++]! - before) / count
        for (let entry = 1; entry <= count; entry++) entries.push(Math.round(before + step * entry))
      } else if (kind === AGAIN && mayGoBack) {
        const offset = parts.slice(at, (at += 4 / parts.BYTES_PER_ELEMENT))
        follow(new DataView(offset.buffer).getUint32(0, true) / parts.BYTES_PER_ELEMENT, count, false)
      } else {
        return
      }
    }
  }
  follow(0, Infinity, true)
  return entries
}

export type Palette = readonly [red: LookupTable, green: LookupTable, blue: LookupTable]

export function paletteOf(header: ImageHeader): Palette | undefined {
  const mayBeNegative = numbersOf(header.PixelRepresentation)[0] === 1
  const [red, green, blue] = ['Red', 'Green', 'Blue'].map((colour) => {
    const name = `${colour}PaletteColorLookupTable`
    const descriptor = header[`${name}Descriptor`]
    const segments = header[`Segmented${name}Data`]
    const data = segments ? entriesOfSegments(wordsOf(header, segments), numbersOf(descriptor)[2]) : header[`${name}Data`]
    return lookupTable(header, descriptor, data, mayBeNegative)
  })
  return red && green && blue && [red, green, blue]
}
