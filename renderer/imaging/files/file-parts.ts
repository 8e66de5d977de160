/** A file taken apart: its header, for the toolkit, and its pixels, which stay where they are until a frame is decoded. */
import {
  DEFLATED_SYNTAX, DOUBLE_PIXEL_DATA, eachItem, FLOAT_PIXEL_DATA, hasDicomMarker, parseDicomFile, PIXEL_DATA, readMeta, uint32At, UNDEFINED_LENGTH,
  type DicomDataSet,
} from '#shared/dicom/dicom-data-set.ts'
import type { PixelKind } from '../decoding/frame-layout.ts'
import { joinBytes } from '../decoding/join-bytes.ts'
import { isOverlayElement, overlayPlanesOf, type OverlayPlane } from './overlay-planes.ts'

export type StoredPixels = {
  readonly file: Uint8Array
  /** Where their value begins. */
  readonly offset: number
  /** Nothing where they lie in fragments. */
  readonly length: number | undefined
  /** The transfer syntax, where it says how they are compressed. */
  readonly compression: string | undefined
  readonly kind: PixelKind
  /** In a big endian file: how many bytes at a time stand in reverse. */
  readonly reversed: number
}

type FileParts = { readonly header: ArrayBuffer; readonly pixels?: StoredPixels; readonly overlays: readonly OverlayPlane[] }

const PIXEL_ELEMENTS: readonly (readonly [tag: number, kind: PixelKind])[] = [
  [PIXEL_DATA, 'integer'],
  [FLOAT_PIXEL_DATA, 'float'],
  [DOUBLE_PIXEL_DATA, 'double'],
]
const BYTES_OF_VR: Readonly<Record<string, number>> = { OB: 1, OF: 4, OL: 4, OD: 8 }

const IMPLICIT = '1.2.840.10008.1.2'
const EXPLICIT = '1.2.840.10008.1.2.1'
const BIG_ENDIAN = '1.2.840.10008.1.2.2'
/** Of an old maker: an implicit file, but for its pixels. */
const BIG_ENDIAN_PIXELS = '1.2.840.113619.5.2'

/** Fragments, but of plain pixels. */
const IN_FRAGMENTS_ONLY = '1.2.840.10008.1.2.1.98'

const META_START = 132
/** After those of the file's own description. */
const FIRST_TAG = 0x00080000
const ITEM = 0xfffee000
/** An item's tag, as a number of four bytes. */
const FIRST_FRAGMENT = 0xe000fffe

/** What the data set is really written in: some files do not state it, and some state it wrongly. */
function syntaxOf({ syntax }: DicomDataSet, stated: string | undefined): string {
  if (!syntax.explicit) return IMPLICIT
  if (syntax.bigEndian) return BIG_ENDIAN
  return !stated || [IMPLICIT, BIG_ENDIAN, DEFLATED_SYNTAX].includes(stated) ? EXPLICIT : stated
}

/** The shortest beginning of a file that states its syntax. */
function fileStart(syntax: string): Uint8Array {
  const uid = syntax.length % 2 === 0 ? syntax : `${syntax}\0`
  const group = `\x02\0\x10\0UI${String.fromCharCode(uid.length, 0)}${uid}`
  const length = `\x02\0\0\0UL\x04\0${String.fromCharCode(group.length, 0, 0, 0)}`
  return new TextEncoder().encode('DICM'.padStart(META_START, '\0') + length + group)
}

const isPrivate = (tag: number) => ((tag / 0x10000) & 1) === 1

const UNKNOWN_KIND = [0x55, 0x4e, 0, 0]

/** Archives keep what they do not know as UN, sequences too, in which the toolkit loses its way. */
function mayHoldUnknown(header: Uint8Array): boolean {
  let at = -1
  do at = header.indexOf(UNKNOWN_KIND[0]!, at + 1)
  while (at !== -1 && !UNKNOWN_KIND.every((byte, index) => header[at + index] === byte))
  return at !== -1
}

function elementHead(tag: number, length: number): Uint8Array {
  const head = new DataView(new ArrayBuffer(8))
  head.setUint16(0, tag / 0x10000, true)
  head.setUint16(2, tag & 0xffff, true)
  head.setUint32(4, length, true)
  return new Uint8Array(head.buffer)
}

/** The elements up to `end` without their kinds, which the toolkit then looks up by itself. */
function withoutKinds(dataSet: DicomDataSet, end = Infinity): Uint8Array {
  const parts: Uint8Array[] = []
  for (const [tag, { vr, offset, length }] of dataSet.elements) {
    if (tag < FIRST_TAG || offset > end || isPrivate(tag) || isOverlayElement(tag)) continue
    const items = vr === undefined || vr === 'SQ' || vr === 'UN' ? Array.from(eachItem(dataSet, tag), (item) => withoutKinds(item)) : []
    const value = items.length > 0
      ? joinBytes(items.flatMap((item) => [elementHead(ITEM, item.length), item]))
      : dataSet.bytes.subarray(offset, offset + length)
    parts.push(elementHead(tag, value.length), value)
  }
  return joinBytes(parts)
}

/**
 * The toolkit gets the header alone, so that it copies no pixels, and none of the private elements: nobody asks for
 * them, some are long, and it refuses a whole file for a fault in one. Of several overlay planes it would keep one.
 */
function headerForToolkit(dataSet: DicomDataSet, start: number, end: number, syntax: string): ArrayBuffer {
  const parts = [fileStart(syntax)]
  let from = start
  let position = start
  for (const [tag, { offset, length }] of [...dataSet.elements].toSorted(([, a], [, b]) => a.offset - b.offset)) {
    if (offset <= start || offset > end) continue
    if (isPrivate(tag) || isOverlayElement(tag)) {
      parts.push(dataSet.bytes.subarray(from, position))
      from = offset + length
    }
    position = offset + length
  }
  parts.push(dataSet.bytes.subarray(from, Math.min(position, end)))
  const header = joinBytes(parts)
  const { explicit, bigEndian } = dataSet.syntax
  const statesKinds = explicit && !bigEndian
  const isConfusing = statesKinds && (mayHoldUnknown(header) || [...dataSet.elements.values()].some(({ vr }) => vr === undefined))
  return isConfusing ? joinBytes([fileStart(IMPLICIT), withoutKinds(dataSet, end)]).buffer : header.buffer
}

export function takeApart(file: Uint8Array): FileParts {
  const dataSet = parseDicomFile(file, { until: PIXEL_DATA })
  if (!dataSet) throw new Error('No DICOM file')
  const meta = readMeta(file, hasDicomMarker(file) ? META_START : 0)
  const syntax = syntaxOf(dataSet, meta.transferSyntax)
  const [tag, kind] = PIXEL_ELEMENTS.find(([each]) => dataSet.elements.has(each)) ?? []
  const element = tag === undefined ? undefined : dataSet.elements.get(tag)
  // Before its value a pixel element has 12 bytes, or 8 in an implicit file.
  const headerEnd = element ? element.offset - (dataSet.syntax.explicit ? 12 : 8) : file.length
  const header = headerForToolkit(dataSet, meta.position, headerEnd, syntax)
  const overlays = overlayPlanesOf(dataSet)
  if (!element || !kind) return { header, overlays }
  // Some writers state how long all fragments are together.
  const isCompressed = ![IMPLICIT, EXPLICIT, BIG_ENDIAN].includes(syntax) && uint32At(file, element.offset, false) === FIRST_FRAGMENT
  const length = element.length === UNDEFINED_LENGTH || isCompressed ? undefined : element.length
  const reversed = dataSet.syntax.bigEndian || meta.transferSyntax === BIG_ENDIAN_PIXELS ? (BYTES_OF_VR[element.vr ?? ''] ?? 2) : 1
  const compression = length === undefined && syntax !== IN_FRAGMENTS_ONLY ? syntax : undefined
  return { header, overlays, pixels: { file, offset: element.offset, length, compression, kind, reversed } }
}
