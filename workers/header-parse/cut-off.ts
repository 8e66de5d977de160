/** Files that hold less than they claim, because they were copied in part or because their header is wrong. */
import {
  DOUBLE_PIXEL_DATA, FLOAT_PIXEL_DATA, PIXEL_DATA, uint32At, UNDEFINED_LENGTH, type DicomDataSet,
} from '#shared/dicom/dicom-data-set.ts'
import { getString, getUint16 } from '#shared/dicom/dicom-values.ts'
import { framesInFile } from '#shared/images/instance-predicates.ts'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { singleFrames } from '#shared/images/single-frames.ts'

/** An item's tag, as a number of four bytes. */
const ITEM = 0xe000fffe
const FRAGMENTS_END = 0xe0ddfffe
const ITEM_TAG_BYTES = 4
const ITEM_HEAD_BYTES = 8

/** Where the compressed fragments end whose beginnings are among the bytes read, and how many these are. */
function readFragments(bytes: Uint8Array, offset: number): { readonly count: number; readonly end: number } {
  let end = offset
  // The first item is no fragment but a table.
  let count = -1
  for (; end + ITEM_HEAD_BYTES <= bytes.length && uint32At(bytes, end, false) === ITEM; count++) end += ITEM_HEAD_BYTES + uint32At(bytes, end + 4, false)
  return { count: Math.max(0, count), end }
}

/**
 * Whether the file ends before its pixels do, as far as the bytes read tell: of many compressed frames they hold only the
 * first ones.
 */
export function isCutOff({ bytes, elements }: DicomDataSet, fileBytes: number): boolean {
  const pixels = elements.get(PIXEL_DATA)
  if (!pixels) return false
  const end = pixels.length === UNDEFINED_LENGTH ? readFragments(bytes, pixels.offset).end : pixels.offset + pixels.length
  // Some writers leave out the byte that makes the length even.
  return end > fileBytes + 1
}

/** Whether the bytes end before one of the header's values does. */
export function endsWithinValue({ bytes, elements }: DicomDataSet): boolean {
  // A header that has reached the pixels is complete.
  if (elements.has(PIXEL_DATA)) return false
  for (const { offset, length } of elements.values()) if (offset + length > bytes.length) return true
  return false
}

const PIXEL_ELEMENTS = [[PIXEL_DATA, undefined], [FLOAT_PIXEL_DATA, 32], [DOUBLE_PIXEL_DATA, 64]] as const

/** The most frames for which the pixels have room. Those of a file that is still being copied count too. */
function roomForFrames(dataSet: DicomDataSet, fileBytes: number): number {
  const { bytes, elements } = dataSet
  const [tag, bits = getUint16(dataSet, 0x00280100) ?? 16] = PIXEL_ELEMENTS.find(([each]) => elements.has(each)) ?? []
  const pixels = elements.get(tag ?? 0)
  if (!pixels) return Infinity
  const { offset, length } = pixels
  // Compressed pixels have no length of their own, but some writers state how long all fragments are together.
  if (length === UNDEFINED_LENGTH || offset + ITEM_TAG_BYTES > bytes.length || uint32At(bytes, offset, false) === ITEM) {
    const { count, end } = readFragments(bytes, offset)
    // Behind the bytes read, and in a file that is still being copied, there may be any number more.
    const isEnd = end === offset + length || end + ITEM_HEAD_BYTES === fileBytes || uint32At(bytes, end, false) === FRAGMENTS_END
    return isEnd ? count : Infinity
  }
  const [samples = 1, rows = 0, columns = 0] = [0x00280002, 0x00280010, 0x00280011].map((each) => getUint16(dataSet, each))
  const isHalved = getString(dataSet, 0x00280004)?.endsWith('_422')
  return Math.floor((length * 8) / (rows * columns * (isHalved ? 2 : samples) * bits))
}

/** The record without frames that the header claims and the pixels cannot hold. Nobody should wait for thousands of them. */
export function withoutMissingFrames(instance: InstanceRecord, dataSet: DicomDataSet, fileBytes: number): InstanceRecord {
  // The frames of a film that is one compressed stream cannot be told apart.
  const declared = instance.kind === 'video' ? 1 : framesInFile(instance)
  const framesHeld = declared > 1 ? Math.max(1, roomForFrames(dataSet, fileBytes)) : declared
  if (!(framesHeld < declared)) return instance
  // A record of one frame says itself where that lies.
  if (framesHeld === 1) return { ...singleFrames([instance])[0]!, framesHeld }
  return { ...instance, framesHeld, ...(instance.frames && { frames: instance.frames.slice(0, framesHeld) }) }
}
