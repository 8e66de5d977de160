import { constants, inflateRawSync } from 'node:zlib'
import { parseDicomFile, type DicomDataSet } from '#shared/dicom/dicom-data-set.ts'
import { MAX_DICOM_FILE_BYTES } from '#shared/settings/limits.ts'

/** Fewer bytes than an element's head needs may follow the last element: padding, or the line end of a careless copy. */
const LONGEST_HEAD = 12

/** The file's elements; nothing when it is no DICOM, or ends too early: half a report must not pass for the whole one. */
export function parseObject(bytes: Uint8Array): DicomDataSet | undefined {
  const file = parseDicomFile(bytes, { inflate })
  if (!file || file.elements.size === 0) return undefined
  return file.cutAt !== undefined && file.cutAt > bytes.length + LONGEST_HEAD ? undefined : file
}

function inflate(bytes: Uint8Array, from: number): Uint8Array {
  return inflateRawSync(bytes.subarray(from), { finishFlush: constants.Z_SYNC_FLUSH, maxOutputLength: MAX_DICOM_FILE_BYTES })
}
