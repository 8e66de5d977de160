/** Attributes as the bytes of a data set, in any of the three encodings. */
import { ATTRIBUTES, type Attributes } from './attributes.ts'

/**
 * Turns named attributes into elements sorted by tag, each a head followed by a value of even
 * length. A sequence sends its items back through the same encoder, so data sets can be nested to
 * any depth. The syntax is handed down unchanged to every head and number, which keeps byte order
 * and length style the same throughout. The encoders of heads and items are exported for callers
 * that must place or measure parts themselves.
 */
export type Syntax = {
  readonly explicit: boolean
  readonly bigEndian: boolean
  /** Sequences and items end with delimiters instead of stating their length. */
  readonly undefinedLengths?: boolean
}

/**
 * In explicit encoding these have a length of four bytes after two reserved ones; the others have
 * two bytes for it.
 */
const LONG_VRS = new Set(['OB', 'OD', 'OF', 'OL', 'OV', 'OW', 'SQ', 'SV', 'UC', 'UN', 'UR', 'UT', 'UV'])
/**
 * Representations listed here are written as binary numbers, all others as text. AT has a size but
 * no writer below, so its value must be given as bytes.
 */
const BINARY_SIZES: Record<string, number> = { US: 2, SS: 2, UL: 4, SL: 4, FL: 4, FD: 8, AT: 4 }
const UNDEFINED_LENGTH = 0xffffffff

export function encodeDataSet(attributes: Attributes, syntax: Syntax): Buffer {
  // ISO_IR 192 stands for UTF-8. With any other character set, or none, each character is written
  // as one byte.
  const latin1 = attributes.SpecificCharacterSet !== 'ISO_IR 192'
  const elements = Object.entries(attributes)
    .filter(([, value]) => value !== undefined)
    .map(([name, value]) => ({ ...tagAndVr(name), value: value as NonNullable<typeof value> }))
    .toSorted((left, right) => left.tag - right.tag)
  return Buffer.concat(elements.flatMap(({ tag, vr, value }) => encodeElement(tag, vr, value, syntax, latin1)))
}

function tagAndVr(name: string): { tag: number; vr: string } {
  // A key such as '00020010:UI' brings its own tag and representation; a plain name is looked up
  // in the table.
  const [hex = '', vr = ''] = name.split(':')
  if (vr) return { tag: Number.parseInt(hex, 16), vr }
  const [tag, namedVr] = ATTRIBUTES[name as keyof typeof ATTRIBUTES]
  return { tag, vr: namedVr }
}

function encodeElement(
  tag: number,
  vr: string,
  value: NonNullable<Attributes['PixelData']>,
  syntax: Syntax,
  latin1: boolean,
): Buffer[] {
  if (vr === 'SQ') {
    const items = (value as readonly Attributes[]).map((item) => encodeItem(encodeDataSet(item, syntax), syntax))
    return wrap(Buffer.concat(items), (length) => elementHead(tag, vr, length, syntax), 0xfffee0dd, syntax)
  }
  // Given bytes are written as they are, without swapping. The head states the padded length: 3
  // bytes are announced as 4.
  const bytes = value instanceof Uint8Array ? value : encodeValue(vr, value as string, syntax, latin1)
  return [elementHead(tag, vr, bytes.length + (bytes.length % 2), syntax), Buffer.from(bytes), padding(vr, bytes.length)]
}

export function encodeItem(content: Buffer, syntax: Syntax): Buffer {
  return Buffer.concat(wrap(content, (length) => itemHead(0xfffee000, length, syntax), 0xfffee00d, syntax))
}

function wrap(content: Buffer, head: (length: number) => Buffer, end: number, syntax: Syntax): Buffer[] {
  // The content is complete before its head is made, since the head may have to state its length.
  if (!syntax.undefinedLengths) return [head(content.length), content]
  return [head(UNDEFINED_LENGTH), content, itemHead(end, 0, syntax)]
}

/**
 * 'RGB' gets a space to make it even, and a UID of odd length gets a zero byte.
 */
const padding = (vr: string, length: number): Buffer =>
  length % 2 === 0 ? Buffer.alloc(0) : Buffer.from([vr === 'UI' || LONG_VRS.has(vr) ? 0 : 0x20])

function encodeValue(vr: string, value: string | number | readonly (string | number)[], syntax: Syntax, latin1: boolean): Buffer {
  const values = Array.isArray(value) ? value : [value]
  const size = BINARY_SIZES[vr]
  // Several values share one text: [1, 1] becomes 1\1.
  if (size === undefined) return Buffer.from(values.join('\\'), latin1 ? 'latin1' : 'utf8')
  const bytes = new DataView(new ArrayBuffer(size * values.length))
  for (const [index, number] of values.map(Number).entries()) {
    const at = index * size
    if (vr === 'US') bytes.setUint16(at, number, !syntax.bigEndian)
    else if (vr === 'SS') bytes.setInt16(at, number, !syntax.bigEndian)
    else if (vr === 'UL') bytes.setUint32(at, number, !syntax.bigEndian)
    else if (vr === 'SL') bytes.setInt32(at, number, !syntax.bigEndian)
    else if (vr === 'FL') bytes.setFloat32(at, number, !syntax.bigEndian)
    else if (vr === 'FD') bytes.setFloat64(at, number, !syntax.bigEndian)
    else throw new Error(`Write ${vr} as bytes`)
  }
  return Buffer.from(bytes.buffer)
}

export function elementHead(tag: number, vr: string, length: number, syntax: Syntax): Buffer {
  if (!syntax.explicit) return itemHead(tag, length, syntax)
  const isLong = LONG_VRS.has(vr)
  const head = Buffer.alloc(isLong ? 12 : 8)
  // Only the four bytes of the tag are taken over; the representation and the length follow in
  // their own layout.
  itemHead(tag, 0, syntax).copy(head, 0, 0, 4)
  head.write(vr, 4, 'latin1')
  const view = new DataView(head.buffer, head.byteOffset)
  if (isLong) view.setUint32(8, length, !syntax.bigEndian)
  else view.setUint16(6, length, !syntax.bigEndian)
  return head
}

/** An element's head without a value representation; items never have one. */
export function itemHead(tag: number, length: number, { bigEndian }: Syntax): Buffer {
  const head = Buffer.alloc(8)
  const view = new DataView(head.buffer, head.byteOffset)
  // Group and element are two separate numbers, each in the byte order of the syntax: 7fe00010 is
  // written e0 7f 10 00 in little endian.
  view.setUint16(0, tag >>> 16, !bigEndian)
  view.setUint16(2, tag & 0xffff, !bigEndian)
  view.setUint32(4, length, !bigEndian)
  return head
}
