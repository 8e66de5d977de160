/** One file's header as an instance record, read with as few bytes as that takes. */
import { closeSync, readSync } from 'node:fs'
import { constants, inflateRawSync } from 'node:zlib'
import { hasDicomMarker, parseDicomFile, PIXEL_DATA } from '#shared/dicom/dicom-data-set.ts'
import { buildInstanceFromDataSet } from '#shared/dicom/dicom-header.ts'
import { FRAMES_ONE_BY_ONE, mayTellPlaces } from '#shared/dicom/frame-places.ts'
import { getString } from '#shared/dicom/dicom-values.ts'
import { isLikelyImageInstance, isNonImageKind } from '#shared/images/instance-predicates.ts'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { MAX_DICOM_FILE_BYTES } from '#shared/settings/limits.ts'
import type { RefusalReason } from '#shared/studies/scan-records.ts'
import { endsWithinValue, isCutOff, withoutMissingFrames } from './cut-off.ts'
import { openFile, openFileSync } from './open-file.ts'

/** 'directory' stands for a DICOMDIR, whatever its file name. It is no image, so the user need not hear of it. */
export type HeaderRefusal = Exclude<RefusalReason, 'missing' | 'link' | 'archive'> | 'directory'

export type HeaderParseResult =
  | { readonly instance: InstanceRecord; readonly refusal?: undefined }
  | { readonly instance?: undefined; readonly refusal: HeaderRefusal }

/** Holds the header of most files; a longer one costs a second read. */
const FIRST_READ_BYTES = 16 * 1024
/** A longer header is read no further than this, provided that it has named the series by then. */
const MAX_HEADER_BYTES = 8 * 1024 * 1024
/**
 * Some makers put private data of tens of megabytes before the series. Others describe each of thousands of frames at length,
 * and nobody could tell where these lie without reading on.
 */
const MAX_LONG_HEADER_BYTES = 64 * 1024 * 1024
const MAX_INFLATED_BYTES = 64 * 1024 * 1024
const SERIES_UID = 0x0020000e
const SOP_CLASS = 0x00080016
/** Files written before DICOM name their standard here. */
const RECOGNITION_CODE = 0x00080010
const DICOM_CLASSES = '1.2.840.10008.'
const FILE_CLASS = 0x00020002
const MEDIA_DIRECTORY = '1.2.840.10008.1.3.10'
const DIRECTORY_RECORDS = 0x00041220

/**
 * Parses the bytes read so far of a file of the given size. Answers a number, how many bytes to read instead, when they
 * do not reach the pixel data.
 */
function parseStart(filePath: string, bytes: Uint8Array, fileBytes: number): HeaderParseResult | number {
  if (fileBytes === 0) return { refusal: 'empty' }
  if (fileBytes > MAX_DICOM_FILE_BYTES) return { refusal: 'tooLarge' }
  const file = parseDicomFile(bytes, { until: PIXEL_DATA, inflate })
  if (!file) return { refusal: 'notDicom' }
  if (file.elements.has(DIRECTORY_RECORDS)) return { refusal: 'directory' }
  const hasFrames = file.elements.has(FRAMES_ONE_BY_ONE)
  const limit = Math.min(fileBytes, file.elements.has(SERIES_UID) && !hasFrames ? MAX_HEADER_BYTES : MAX_LONG_HEADER_BYTES)
  // A file that describes its frames one by one has pixels, and nothing else that matters follows these long descriptions.
  const isEnough = hasFrames && !mayTellPlaces(file)
  if (file.cutAt !== undefined && !isEnough && bytes.length < limit) {
    return Math.min(limit, Math.max(file.cutAt + FIRST_READ_BYTES / 2, bytes.length * 2))
  }
  const declared = buildInstanceFromDataSet(filePath, file)
  if (!declared) {
    const isDicom = hasDicomMarker(bytes) || getString(file, SOP_CLASS)?.startsWith(DICOM_CLASSES) || getString(file, RECOGNITION_CODE)?.startsWith('ACR-NEMA')
    if (!isDicom) return { refusal: 'notDicom' }
    // A DICOMDIR that lists no files may lack the element that was checked above.
    if (getString(file, FILE_CLASS) === MEDIA_DIRECTORY) return { refusal: 'directory' }
    return { refusal: file.elements.size === 0 || endsWithinValue(file) ? 'unparsable' : 'unidentified' }
  }
  const instance = withoutMissingFrames(declared, file, file.bytes === bytes ? fileBytes : Infinity)
  const isCut = bytes.length < fileBytes && !file.elements.has(PIXEL_DATA)
  const hasUnseenPixels = isCut && !isNonImageKind(instance.kind) && (hasFrames || isLikelyImageInstance(instance))
  if (hasUnseenPixels) return { instance: { ...instance, hasPixelData: true } }
  return { instance: file.bytes === bytes && isCutOff(file, fileBytes) ? { ...instance, isDamaged: true } : instance }
}

function inflate(bytes: Uint8Array, from: number): Uint8Array {
  return inflateRawSync(bytes.subarray(from), {
    finishFlush: constants.Z_SYNC_FLUSH,
    maxOutputLength: MAX_INFLATED_BYTES,
  })
}

/** Only for a thread of its own, which it blocks while the disk reads. That is several times faster than asynchronous reading. */
export function parseFileHeaderSync(filePath: string): HeaderParseResult {
  let opened: ReturnType<typeof openFileSync>
  try {
    opened = openFileSync(filePath)
  } catch {
    return { refusal: 'unreadable' }
  }
  const { file, size } = opened
  try {
    let bytes = firstBytes
    for (let wanted = FIRST_READ_BYTES; ; ) {
      if (wanted > bytes.length) bytes = new Uint8Array(wanted)
      const length = readSync(file, bytes, 0, wanted, 0)
      const result = parseStart(filePath, bytes.subarray(0, length), length < wanted ? length : size)
      if (typeof result !== 'number') return result
      wanted = result
    }
  } catch (error) {
    return { refusal: refusalOf(error) }
  } finally {
    closeSync(file)
  }
}

/** One buffer serves all files, because no record refers to its bytes. */
const firstBytes = new Uint8Array(FIRST_READ_BYTES)

export async function parseFileHeader(filePath: string): Promise<HeaderParseResult> {
  const opened = await openFile(filePath).catch(() => undefined)
  if (!opened) return { refusal: 'unreadable' }
  const { file, size } = opened
  try {
    for (let wanted = FIRST_READ_BYTES; ; ) {
      const { buffer, bytesRead } = await file.read(new Uint8Array(wanted), 0, wanted, 0)
      const whole = bytesRead < wanted ? bytesRead : size
      const result = parseStart(filePath, buffer.subarray(0, bytesRead), whole)
      if (typeof result !== 'number') return result
      wanted = result
    }
  } catch (error) {
    return { refusal: refusalOf(error) }
  } finally {
    await file.close()
  }
}

/** Reads the header of a file whose bytes are in memory already. */
export function parseHeaderOfBytes(filePath: string, bytes: Uint8Array): HeaderParseResult {
  try {
    return parseStart(filePath, bytes, bytes.length) as HeaderParseResult
  } catch {
    return { refusal: 'unparsable' }
  }
}

/** Errors of the file system have a `syscall`; all others mean that the content cannot be parsed. */
function refusalOf(error: unknown): HeaderRefusal {
  return error instanceof Error && 'syscall' in error ? 'unreadable' : 'unparsable'
}
