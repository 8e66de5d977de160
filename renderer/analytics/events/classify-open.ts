/** Reduces what is known of an opened source to a few kinds before it leaves the machine. */
import { cleanUid, isVideoTransferSyntax } from '#shared/images/instance-predicates.ts'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import type { CdOpenCode } from '#shared/studies/scan-records.ts'
import { bucketFrames } from './buckets.ts'
import type { EventProperties } from './event-table.ts'

/**
 * `NonNullable` is needed because these properties are optional in the table.
 */
type FileKind = NonNullable<EventProperties<'dicom_open_fail'>['file_kind']>
type TransferSyntaxClass = NonNullable<EventProperties<'dicom_open_fail'>['transfer_syntax_class']>

/**
 * Extensions must stand here in lower case, because the path's own is lowered before the search.
 */
const EXTENSIONS: readonly (readonly [FileKind, ...extensions: string[]])[] = [
  ['dcm', 'dcm', 'dicom', 'dic', 'ima', 'img'],
  ['image', 'png', 'jpg', 'jpeg', 'bmp', 'gif', 'tif', 'tiff', 'webp', 'heic'],
  ['pdf', 'pdf'],
  ['zip', 'zip'],
]

export function classifyAnalyticsFileKind(path: string): FileKind {
  // A character other than a separator must stand before the last dot, so "/a/.dcm" has no
  // extension. Neither has "/a.b/c", whose dot belongs to a folder.
  const [, extension] = /[^\\/]\.([^.\\/]+)$/.exec(path.trim()) ?? []
  if (!extension) return 'none'
  return EXTENSIONS.find(([, ...extensions]) => extensions.includes(extension.toLowerCase()))?.[0] ?? 'other'
}

/** Sorts transfer syntaxes by the part that follows "1.2.840.10008.1.2". */
const TRANSFER_SYNTAXES: readonly (readonly [TransferSyntaxClass, ...ends: string[]])[] = [
  ['uncompressed', '', '.1', '.2'],
  ['rle', '.5'],
  ['jpeg_baseline', '.4.50', '.4.51'],
  ['jpeg_lossless', '.4.57', '.4.70'],
  ['jpeg_ls', '.4.80', '.4.81'],
  ['jpeg2000', '.4.90', '.4.91', '.4.92', '.4.93'],
]

export function classifyTransferSyntaxClass(uid: string | undefined): TransferSyntaxClass | undefined {
  const clean = cleanUid(uid)
  if (!clean) return undefined
  // Asked before the table, which has no kind "video" and would answer "other" for
  // 1.2.840.10008.1.2.4.102.
  if (isVideoTransferSyntax(clean)) return 'video'
  // Whole UIDs are compared, not beginnings: 1.2.840.10008.1.2.4.70 gives "jpeg_lossless", while
  // the one that ends in ".4.201" fits no entry and gives "other".
  return TRANSFER_SYNTAXES.find(([, ...ends]) => ends.some((end) => clean === `1.2.840.10008.1.2${end}`))?.[0] ?? 'other'
}

/** Describes an opened source by its first image. */
export function openInstanceDiagnosticProps(instance: Pick<InstanceRecord, 'transferSyntaxUID' | 'numberOfFrames'> | undefined) {
  // Without an image both answers are undefined, and `admit` leaves undefined properties out.
  const { transferSyntaxUID, numberOfFrames } = instance ?? {}
  return {
    transfer_syntax_class: classifyTransferSyntaxClass(transferSyntaxUID),
    frames_bucket: numberOfFrames !== undefined && numberOfFrames >= 1 ? bucketFrames(numberOfFrames) : undefined,
  }
}

/**
 * `CANCELED` answers undefined, as the table has no word for it.
 */
const DISC_CODES = { NO_DISC: 'no_disc', CD_IN_USE: 'in_use', READ_ERROR: 'read_error', NO_DICOM: 'no_dicom', CANCELED: undefined } as const

export const mapCdUnavailableCode = (code: CdOpenCode) => DISC_CODES[code]
