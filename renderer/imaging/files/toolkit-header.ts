/** Rewrites the header of a file so that the toolkit reads it without fault. */
import { eachItem, type DicomDataSet } from '#shared/dicom/dicom-data-set.ts'
import { FRAMES_ONE_BY_ONE } from '#shared/dicom/frame-places.ts'
import { joinBytes } from '../decoding/join-bytes.ts'
import { isOverlayElement } from './overlay-planes.ts'

export const IMPLICIT = '1.2.840.10008.1.2'
/** Where the file meta information begins, behind the preamble and "DICM". */
export const META_START = 132
/** The tags below this describe the file itself and not the image. */
const FIRST_TAG = 0x00080000
const ITEM = 0xfffee000

/** The shortest beginning of a DICOM file that states this transfer syntax. */
function fileStart(syntax: string): Uint8Array {
  const uid = syntax.length % 2 === 0 ? syntax : `${syntax}\0`
  const group = `\x02\0\x10\0UI${String.fromCharCode(uid.length, 0)}${uid}`
  const length = `\x02\0\0\0UL\x04\0${String.fromCharCode(group.length, 0, 0, 0)}`
  return new TextEncoder().encode('DICM'.padStart(META_START, '\0') + length + group)
}

/**
 * What the toolkit does without. Nobody asks for private elements, some are long, and it refuses a whole file for a fault in one. Of the
 * overlay planes it would keep only one. An item that stands alone has lost its sequence.
 */
const isLeftOut = (tag: number) => ((tag / 0x10000) & 1) === 1 || isOverlayElement(tag) || tag >= ITEM

const UNKNOWN_KIND = [0x55, 0x4e, 0, 0]

/**
 * Whether the header may hold elements of the kind UN. Archives store what they do not know as UN, sequences too, and
 * the toolkit loses its way in those.
 */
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

/**
 * Writes the elements up to `end` without their value representations, which the toolkit then takes from its own
 * dictionary.
 */
function withoutKinds(dataSet: DicomDataSet, end = Infinity): Uint8Array {
  const parts: Uint8Array[] = []
  for (const [tag, { vr, offset, length }] of dataSet.elements) {
    if (tag < FIRST_TAG || offset > end || isLeftOut(tag)) continue
    const items = vr === undefined || vr === 'SQ' || vr === 'UN' ? Array.from(eachItem(dataSet, tag), (item) => withoutKinds(item)) : []
    const value = items.length > 0
      ? joinBytes(items.flatMap((item) => [elementHead(ITEM, item.length), item]))
      : dataSet.bytes.subarray(offset, offset + length)
    parts.push(elementHead(tag, value.length), value)
  }
  return joinBytes(parts)
}

/** Makes the header that the toolkit gets. It holds no pixels, so that none are copied. */
export function headerForToolkit(dataSet: DicomDataSet, start: number, end: number, syntax: string): ArrayBuffer {
  const { explicit, bigEndian } = dataSet.syntax
  const rewritten = () => joinBytes([fileStart(IMPLICIT), withoutKinds(dataSet, end)]).buffer
  // Some makers describe each frame with hundreds of private elements, which would take the toolkit seconds to read.
  if (!bigEndian && dataSet.elements.has(FRAMES_ONE_BY_ONE)) return rewritten()
  const parts = [fileStart(syntax)]
  let from = start
  let position = start
  for (const [tag, { offset, length }] of [...dataSet.elements].toSorted(([, a], [, b]) => a.offset - b.offset)) {
    if (offset <= start || offset > end) continue
    if (isLeftOut(tag)) {
      parts.push(dataSet.bytes.subarray(from, position))
      from = offset + length
    }
    position = offset + length
  }
  parts.push(dataSet.bytes.subarray(from, Math.min(position, end)))
  const header = joinBytes(parts)
  const statesKinds = explicit && !bigEndian
  const isConfusing = statesKinds && (mayHoldUnknown(header) || [...dataSet.elements.values()].some(({ vr }) => vr === undefined))
  return isConfusing ? rewritten() : header.buffer
}
