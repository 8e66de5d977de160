/** Reads DICOM bytes as elements. Values are located, not decoded, and a sequence is read only when its items are asked for. */
import { parseCharacterSets, textOfCodes } from './dicom-text.ts'

type DicomElement = {
  /** The value representation. Absent where the encoding does not state it. */
  readonly vr?: string
  readonly offset: number
  /** The length of the value without its delimiters. In a truncated file the bytes may end before the value does. */
  readonly length: number
}

type DicomSyntax = { readonly explicit: boolean; readonly bigEndian: boolean }

export type DicomDataSet = {
  readonly bytes: Uint8Array
  readonly syntax: DicomSyntax
  readonly elements: ReadonlyMap<number, DicomElement>
  /** The character sets of the texts. An item without any of its own has those of the data set around it. */
  readonly characterSets: readonly string[]
  /** Where the item's tag stands, if this data set is an item of a sequence. */
  readonly itemOffset?: number
}

type DicomFile = DicomDataSet & {
  /**
   * Set where the bytes end before the last element that was asked for: how many bytes it takes to read at least one
   * element more. All elements before the cut are there.
   */
  readonly cutAt?: number
}

type ParseFileOptions = {
  /** The tag of the last element that is wanted. Its value is not read. */
  readonly until?: number
  /** Inflates a deflated data set that starts at the position. It may answer the beginning alone. */
  readonly inflate?: (bytes: Uint8Array, from: number) => Uint8Array
}

export const PIXEL_DATA = 0x7fe00010
export const FLOAT_PIXEL_DATA = 0x7fe00008
export const DOUBLE_PIXEL_DATA = 0x7fe00009
const CHARACTER_SET = 0x00080005
export const TRANSFER_SYNTAX_UID = 0x00020010
export const DEFLATED_SYNTAX = '1.2.840.10008.1.2.1.99'
const BIG_ENDIAN = '1.2.840.10008.1.2.2'

const ITEM = 0xfffee000
const ITEM_END = 0xfffee00d
const SEQUENCE_END = 0xfffee0dd
export const UNDEFINED_LENGTH = 0xffffffff
/** Far deeper than any real object; a hostile file must not exhaust the stack. */
const MAX_DEPTH = 64

const EXPLICIT: DicomSyntax = { explicit: true, bigEndian: false }
const IMPLICIT: DicomSyntax = { explicit: false, bigEndian: false }

const SHORT_VRS = new Set('AE AS AT CS DA DS DT FD FL IS LO LT PN SH SL SS ST TM UI UL US'.split(' '))
const LONG_VRS = new Set('OB OD OF OL OV OW SQ SV UC UN UR UT UV'.split(' '))
const VR_BY_CODE = new Map([...SHORT_VRS, ...LONG_VRS].map((vr) => [(vr.charCodeAt(0) << 8) | vr.charCodeAt(1), vr]))

const vrAt = (bytes: Uint8Array, at: number): string | undefined =>
  VR_BY_CODE.get(((bytes[at] ?? 0) << 8) | (bytes[at + 1] ?? 0))

export function uint16At(bytes: Uint8Array, at: number, bigEndian: boolean): number {
  const first = bytes[at] as number
  const second = bytes[at + 1] as number
  return bigEndian ? (first << 8) | second : (second << 8) | first
}

export function uint32At(bytes: Uint8Array, at: number, bigEndian: boolean): number {
  const first = uint16At(bytes, at, bigEndian)
  const second = uint16At(bytes, at + 2, bigEndian)
  return bigEndian ? first * 0x10000 + second : second * 0x10000 + first
}

function tagAt(bytes: Uint8Array, at: number, bigEndian: boolean): number {
  return uint16At(bytes, at, bigEndian) * 0x10000 + uint16At(bytes, at + 2, bigEndian)
}

type ElementHead = DicomElement & { readonly tag: number }

/** Reads tag, kind and length of an element. Answers undefined when the bytes end within them. */
function readHead(bytes: Uint8Array, at: number, end: number, syntax: DicomSyntax): ElementHead | undefined {
  if (at + 8 > end) return undefined
  const { bigEndian } = syntax
  const tag = tagAt(bytes, at, bigEndian)
  if (syntax.explicit && tag !== ITEM && tag !== ITEM_END && tag !== SEQUENCE_END) {
    const vr = vrAt(bytes, at + 4)
    if (vr !== undefined && SHORT_VRS.has(vr)) return { tag, vr, offset: at + 8, length: uint16At(bytes, at + 6, bigEndian) }
    if (vr !== undefined || isUnknownVr(bytes, at + 4)) {
      if (at + 12 > end) return undefined
      return { tag, vr: vr ?? 'UN', offset: at + 12, length: uint32At(bytes, at + 8, bigEndian) }
    }
    // Some writers slip an element without a value representation into an explicit data set, others make one up, as "??".
    if (isPrintable(bytes[at + 4]) && isPrintable(bytes[at + 5])) return { tag, offset: at + 8, length: uint16At(bytes, at + 6, bigEndian) }
  }
  return { tag, offset: at + 8, length: uint32At(bytes, at + 4, bigEndian) }
}

const isPrintable = (byte = 0): boolean => byte >= 0x20 && byte < 0x7f
const isCapital = (byte = 0): boolean => byte >= 0x41 && byte <= 0x5a

/** Value representations from later editions of the standard have two capital letters and a long length. */
function isUnknownVr(bytes: Uint8Array, at: number): boolean {
  return isCapital(bytes[at]) && isCapital(bytes[at + 1]) && bytes[at + 2] === 0 && bytes[at + 3] === 0
}

/** The contents of an element of value representation UN and undefined length are always implicit little endian. */
function syntaxInside(element: DicomElement, outside: DicomSyntax, bytes: Uint8Array): DicomSyntax {
  if (element.vr !== 'UN') return outside
  // Some writers encode these contents explicitly nevertheless, which the first element of the first item shows.
  return vrAt(bytes, element.offset + 12) === undefined ? IMPLICIT : EXPLICIT
}

type Walk = { readonly elements: Map<number, DicomElement>; readonly position: number; readonly cutAt?: number }

/** Reads elements up to `end`, an item's end mark or the element `until`. */
function readElements(
  bytes: Uint8Array,
  start: number,
  end: number,
  syntax: DicomSyntax,
  depth: number,
  until?: number,
): Walk {
  const elements = new Map<number, DicomElement>()
  let position = start
  while (position < end) {
    const head = readHead(bytes, position, end, syntax)
    if (!head) return { elements, position, cutAt: position + 12 }
    if (head.tag === ITEM_END) return { elements, position: head.offset }
    if (head.tag === until) {
      elements.set(head.tag, head)
      return { elements, position }
    }
    if (head.length === UNDEFINED_LENGTH) {
      const next = skipItems(bytes, head.offset, end, syntaxInside(head, syntax, bytes), depth + 1)
      elements.set(head.tag, { vr: head.vr, offset: head.offset, length: (next ?? end) - head.offset })
      if (next === undefined) return { elements, position, cutAt: end * 2 }
      position = next
    } else {
      elements.set(head.tag, head)
      position = head.offset + head.length
      if (position > end) return { elements, position: end, cutAt: position + 12 }
    }
  }
  return { elements, position, cutAt: until === undefined ? undefined : end + 12 }
}

/**
 * Answers the position after a sequence of undefined length, or after encapsulated pixel data. Answers undefined when
 * its end is missing.
 */
function skipItems(bytes: Uint8Array, start: number, end: number, syntax: DicomSyntax, depth: number): number | undefined {
  if (depth > MAX_DEPTH) return undefined
  let position = start
  while (position + 8 <= end) {
    const tag = tagAt(bytes, position, syntax.bigEndian)
    const length = uint32At(bytes, position + 4, syntax.bigEndian)
    position += 8
    if (tag === SEQUENCE_END) return position
    if (tag !== ITEM) return undefined
    if (length === UNDEFINED_LENGTH) {
      const item = readElements(bytes, position, end, syntax, depth)
      if (item.cutAt !== undefined) return undefined
      position = item.position
    } else position += length
  }
  return undefined
}

/**
 * The items of a sequence, one at a time, so that the reader of a long one can pause in between. An element that is no
 * sequence has none.
 */
export function* eachItem(dataSet: DicomDataSet, tag: number): Generator<DicomDataSet, void> {
  const sequence = dataSet.elements.get(tag)
  if (!sequence) return
  const { bytes } = dataSet
  const syntax = syntaxInside(sequence, dataSet.syntax, bytes)
  const end = Math.min(bytes.length, sequence.offset + sequence.length)
  let position = sequence.offset
  while (position + 8 <= end && tagAt(bytes, position, syntax.bigEndian) === ITEM) {
    const itemOffset = position
    const length = uint32At(bytes, position + 4, syntax.bigEndian)
    const itemEnd = length === UNDEFINED_LENGTH ? end : Math.min(end, position + 8 + length)
    const item = readElements(bytes, position + 8, itemEnd, syntax, 0)
    yield { ...dataSetOf(bytes, syntax, item.elements, dataSet.characterSets), itemOffset }
    position = length === UNDEFINED_LENGTH ? item.position : itemEnd
  }
}

export function firstItem(dataSet: DicomDataSet, tag: number): DicomDataSet | undefined {
  return eachItem(dataSet, tag).next().value ?? undefined
}

function dataSetOf(
  bytes: Uint8Array,
  syntax: DicomSyntax,
  elements: ReadonlyMap<number, DicomElement>,
  inherited: readonly string[],
): DicomDataSet {
  const own = elements.get(CHARACTER_SET)
  const characterSets = own ? parseCharacterSets(asciiAt(bytes, own)) : []
  return { bytes, syntax, elements, characterSets: characterSets.length > 0 ? characterSets : inherited }
}

function asciiAt(bytes: Uint8Array, element: DicomElement): string {
  return textOfCodes(bytes.subarray(element.offset, element.offset + Math.min(element.length, 1024)))
}

/**
 * Parses a DICOM file, also one without preamble, file meta information or a stated transfer syntax. Answers undefined
 * when the bytes are no DICOM.
 */
export function parseDicomFile(bytes: Uint8Array, options: ParseFileOptions = {}): DicomFile | undefined {
  const marked = hasDicomMarker(bytes)
  const meta = readMeta(bytes, marked ? 132 : 0)
  const { transferSyntax: stated, position: start } = meta
  const body = stated === DEFLATED_SYNTAX && options.inflate ? withInflated(bytes, start, options.inflate) : bytes

  const syntax = detectSyntax(body, start, stated, marked || meta.elements.size > 0)
  if (!syntax) return undefined
  const { elements, cutAt } = readElements(body, start, body.length, syntax, 0, options.until)
  for (const [tag, element] of meta.elements) elements.set(tag, element)
  // Positions in the inflated data set say nothing about positions in the file.
  const needed = cutAt === undefined || body === bytes ? cutAt : bytes.length * 2
  return { ...dataSetOf(body, syntax, elements, []), cutAt: needed }
}

/** Whether a DICOM file begins at this position. */
export function hasDicomMarker(bytes: Uint8Array, at = 0): boolean {
  return bytes[at + 128] === 0x44 && bytes[at + 129] === 0x49 && bytes[at + 130] === 0x43 && bytes[at + 131] === 0x4d
}

type DicomMeta = {
  readonly elements: ReadonlyMap<number, DicomElement>
  /** Where the data set begins, behind the file meta information. */
  readonly position: number
  readonly transferSyntax: string | undefined
}

/**
 * Reads the file meta information. It is explicit little endian, whatever the data set behind it is. Some programs put a new
 * one in front of the old, which may even bring the marker of a file along. Then the first counts.
 */
export function readMeta(bytes: Uint8Array, start: number): DicomMeta {
  const elements = new Map<number, DicomElement>()
  let position = start
  while (position + 2 <= bytes.length && uint16At(bytes, position, false) === 2) {
    const head = readHead(bytes, position, bytes.length, EXPLICIT)
    if (!head || head.length === UNDEFINED_LENGTH) break
    if (!elements.has(head.tag)) elements.set(head.tag, head)
    position = head.offset + head.length
    if (uint16At(bytes, position, false) === 0 && hasDicomMarker(bytes, position)) position += 132
  }
  const stated = elements.get(TRANSFER_SYNTAX_UID)
  return { elements, position, transferSyntax: stated && asciiAt(bytes, stated).replaceAll('\0', '').trim() }
}

function withInflated(bytes: Uint8Array, from: number, inflate: NonNullable<ParseFileOptions['inflate']>): Uint8Array {
  const inflated = inflate(bytes, from)
  const whole = new Uint8Array(from + inflated.length)
  whole.set(bytes.subarray(0, from))
  whole.set(inflated, from)
  return whole
}

/** Trusts the first element more than the stated transfer syntax, which some files lack and others get wrong. */
function detectSyntax(bytes: Uint8Array, start: number, stated: string | undefined, isDicom: boolean): DicomSyntax | undefined {
  const explicit = vrAt(bytes, start + 4) !== undefined
  if (isDicom && stated !== undefined) return explicit ? { explicit, bigEndian: stated === BIG_ENDIAN } : IMPLICIT
  if (start + 8 > bytes.length) return isDicom ? EXPLICIT : undefined
  const littleEndianGroup = uint16At(bytes, start, false)
  const bigEndianGroup = uint16At(bytes, start, true)
  // A bare data set begins with the identifying group; text and other formats do not.
  if (!isDicom && littleEndianGroup !== 8 && !(explicit && bigEndianGroup === 8)) return undefined
  return explicit ? { explicit, bigEndian: bigEndianGroup < littleEndianGroup } : IMPLICIT
}
