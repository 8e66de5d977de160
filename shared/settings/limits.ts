/** The limits that several places of the program must agree on. */

const MiB = 1024 * 1024
const GiB = 1024 * MiB

/** The largest DICOM file that is read whole. */
export const MAX_DICOM_FILE_BYTES = 512 * MiB
/** The most frames of one file that the viewer plays. */
export const MAX_FRAMES_PER_FILE = 10_000

/** The largest PDF document that a page is given, since the page holds all of it in memory. */
export const MAX_ENCAPSULATED_PDF_BYTES = 256 * MiB
export const MAX_ENCAPSULATED_VIDEO_BYTES = MAX_DICOM_FILE_BYTES

export const MAX_ECG_GROUPS = 8
export const MAX_ECG_CHANNELS = 32
/** This is more than half an hour of what most recorders write. */
export const MAX_ECG_SAMPLES_PER_CHANNEL = 1_000_000

/** A report of findings that a program has detected has a few thousand items. */
export const MAX_SR_NODES = 10_000
export const MAX_SR_DEPTH = 32
export const MAX_SR_STRING_CHARS = 64 * 1024

/** The longest path that is accepted. No operating system opens a longer one. */
export const MAX_PATH_CHARS = 4096

/** The limits for a presentation state. People mark a few images by hand, but what a program has drawn may be far more. */
export const MAX_GSPS_REFERENCED_IMAGES = 20_000
export const MAX_GSPS_LAYERS = 256
export const MAX_GSPS_GRAPHICS = 2_000
export const MAX_GSPS_POINTS_PER_GRAPHIC = 10_000
export const MAX_GSPS_TEXT_CHARS = 1_024

export const MAX_SCAN_FILES = 200_000
/** How many of a scan's records one message may hold. More would hold up the host, or the page that reads them. */
export const MAX_RECORDS_PER_PARTIAL = 500
/** How many folders, archives and files can be opened together, which is as many as can be dropped on the window at once. */
export const MAX_MULTI_SCAN_FOLDERS = 256
/** The most records that an advanced window accepts. */
export const MAX_SESSION_INSTANCES = 10_000

export const MAX_ZIP_ENTRIES = 200_000
export const MAX_ZIP_ENTRY_UNCOMPRESSED_BYTES = 4 * GiB
export const MAX_ZIP_UNCOMPRESSED_BYTES = 8 * GiB

export const LIBRARY_FAVOURITES_MAX = 15
export const LIBRARY_RECENT_MAX = 25

export const MAX_THUMBNAIL_TARGET_PATHS = 2_000

/** Which limit a file broke. The message of the error holds this code. */
type DicomLimitCode = 'fileTooLarge' | 'frameCountExceeded'

const LIMIT_ERROR_PREFIX = 'DICOM_LIMIT:'

export function dicomLimitError(code: DicomLimitCode): Error {
  return new Error(LIMIT_ERROR_PREFIX + code)
}

/** Reads the broken limit from an error, also after the error has crossed the bridge as text. */
export function parseDicomLimitCode(error: unknown): DicomLimitCode | undefined {
  const message = error instanceof Error ? error.message : String(error)
  if (message.includes(LIMIT_ERROR_PREFIX + 'fileTooLarge')) return 'fileTooLarge'
  if (message.includes(LIMIT_ERROR_PREFIX + 'frameCountExceeded')) return 'frameCountExceeded'
  return undefined
}

export function assertDicomFileSizeOk(bytes: number): void {
  if (bytes > MAX_DICOM_FILE_BYTES) throw dicomLimitError('fileTooLarge')
}

/** The number of frames to play. A count that is absent, zero, negative or unreadable stands for a single frame. */
export function capFrameCount(declared: number | undefined): number {
  if (declared === undefined || !Number.isFinite(declared) || declared < 1) return 1
  return Math.min(Math.floor(declared), MAX_FRAMES_PER_FILE)
}

export function wasFrameCountTruncated(declared: number | undefined): boolean {
  return declared !== undefined && declared > MAX_FRAMES_PER_FILE
}

/** Limits for saved lesions. The host refuses what is larger, so the pages make nothing larger. */
export const MAX_STORED_OUTLINES = 2048
export const MAX_POLYGON_POINTS = 20_000
export const MAX_OUTLINE_HOLES = 64
export const MAX_BRUSH_MASK_SIDE = 8192
export const MAX_BRUSH_MASK_PIXELS = 32 * 1024 * 1024
export const MAX_RESULT_NAME_CHARS = 120

/** The longest text that the user can write beside a rating. */
export const MAX_RATING_COMMENT_CHARS = 500
