/** The video inside an image object, as a file that a browser may know how to play. */
import { parseDicomFile, PIXEL_DATA, TRANSFER_SYNTAX_UID, UNDEFINED_LENGTH, type DicomDataSet } from '#shared/dicom/dicom-data-set.ts'
import { getNumber, getString, getUint16 } from '#shared/dicom/dicom-values.ts'
import type { EncapsulatedVideoResult } from '#shared/dicom/object-records.ts'
import { concatEncapsulatedFragments } from './fragments.ts'
import { asMp4, type VideoShape } from './mp4.ts'

const RECOMMENDED_RATE = 0x00082144
const CINE_RATE = 0x00180040
const FRAME_TIME_MS = 0x00181063
const ROWS = 0x00280010
const COLUMNS = 0x00280011

type Coding = Pick<Extract<EncapsulatedVideoResult, { ok: true }>, 'codec' | 'mimeHint'>

/**
 * The patterns are anchored at both ends, so a longer UID that merely begins like one of these
 * does not match.
 */
const CODINGS: readonly (readonly [syntax: RegExp, coding: Coding])[] = [
  [/^1\.2\.840\.10008\.1\.2\.4\.10[01]$/, { mimeHint: 'video/mpeg', codec: 'mpeg2' }],
  [/^1\.2\.840\.10008\.1\.2\.4\.10[2-6]$/, { mimeHint: 'video/mp4', codec: 'h264' }],
  [/^1\.2\.840\.10008\.1\.2\.4\.10[78]$/, { mimeHint: 'video/mp4', codec: 'hevc' }],
]

/**
 * Parsing stops at the pixel data, whose fragments are then gathered from the same `bytes` by
 * offset. The transfer syntax names the codec, and all but MPEG-2 goes through `asMp4`.
 */
export async function extractEncapsulatedVideo(bytes: Uint8Array): Promise<EncapsulatedVideoResult> {
  const file = parseDicomFile(bytes, { until: PIXEL_DATA })
  if (!file || file.elements.size === 0) return { ok: false, error: 'readFailed' }
  const coding = videoCodingOf(getString(file, TRANSFER_SYNTAX_UID))
  const pixelData = file.elements.get(PIXEL_DATA)
  // Only pixel data in fragments has an undefined length; a stated length means plain pixels.
  // Absent pixel data ends here too.
  if (!coding || pixelData?.length !== UNDEFINED_LENGTH) return { ok: false, error: 'notVideo' }
  const stream = concatEncapsulatedFragments(bytes, pixelData.offset)
  // MPEG-2 leaves as it is, and an error of the fragments is passed on. Below this line the codec
  // can only be H.264 or HEVC, which `asMp4` demands.
  if (!stream.ok || coding.codec === 'mpeg2') return stream.ok ? { ...stream, ...coding } : stream
  return { ok: true, bytes: await asMp4(stream.bytes, coding.codec, shapeOf(file)), ...coding }
}

function videoCodingOf(transferSyntax = ''): Coding | undefined {
  return CODINGS.find(([syntax]) => syntax.test(transferSyntax))?.[1]
}

function shapeOf(file: DicomDataSet): VideoShape {
  const frameTime = getNumber(file, FRAME_TIME_MS)
  // In order of preference. A frame time of 40 ms gives 25 pictures a second; one of 0 stays 0
  // instead of becoming infinite, and the range check below drops it.
  const stated = [frameTime && 1000 / frameTime, getNumber(file, CINE_RATE), getNumber(file, RECOMMENDED_RATE)]
  const framesPerSecond = stated.find((rate) => rate !== undefined && rate >= 1 && rate <= 1000) ?? 25
  // `||` also replaces a stated size of 0, not just a missing one.
  return { framesPerSecond, columns: getUint16(file, COLUMNS) || 1, rows: getUint16(file, ROWS) || 1 }
}
