/** Files that were copied in part. */
import { PIXEL_DATA, uint32At, type DicomDataSet } from '#shared/dicom/dicom-data-set.ts'

const UNDEFINED_LENGTH = 0xffffffff
/** An item's tag, as a number of four bytes. */
const ITEM = 0xe000fffe

/**
 * Whether the file ends before its pixels do, as far as the bytes read tell: of many compressed frames they hold only the
 * first ones.
 */
export function isCutOff({ bytes, elements }: DicomDataSet, fileBytes: number): boolean {
  const pixels = elements.get(PIXEL_DATA)
  if (!pixels) return false
  let end = pixels.offset
  if (pixels.length !== UNDEFINED_LENGTH) end += pixels.length
  else while (end + 8 <= bytes.length && uint32At(bytes, end, false) === ITEM) end += 8 + uint32At(bytes, end + 4, false)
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
