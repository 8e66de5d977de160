import type { InstanceRecord } from '../images/instance-record.ts'

export type ScanProgress = {
  readonly filesProcessed: number
  readonly dicomFilesFound: number
  /** Known only where the scan can tell in advance. */
  readonly totalFilesExpected?: number
}

export type ScanCounts = {
  readonly folderPath: string
  readonly totalFiles: number
  readonly dicomFiles: number
  readonly displayableFiles: number
  readonly documentFiles: number
}

/** What a scan leaves out, besides files that are no DICOM. */
export type ScanOmissions = {
  /**
   * Files that are DICOM, or should be by their names or by the DICOMDIR, but cannot be listed; unreadable folders; and
   * links where images might be.
   */
  readonly refusedFiles?: number
  /** Why the first hundred of these are not listed. */
  readonly refusals?: readonly FileRefusal[]
  /** Present when the source holds more files than this; the rest was not looked at. */
  readonly fileLimit?: number
}

/**
 * The only carrier of a scan's records. A large change arrives as several partials, so that neither side stops for it.
 * The counters always describe the whole scan; what it leaves out is known with the last one, of phase "complete".
 */
export type ScanPartial = ScanCounts & ScanOmissions & {
  /** The records that are new or changed, to be laid by path over those that the page holds. */
  readonly instances: readonly InstanceRecord[]
  /** False for the first partial of a scan: forget the records of the scan before. */
  readonly isDelta: boolean
  readonly totalFilesExpected?: number
  readonly phase: 'bootstrap' | 'metadata' | 'complete'
  /** The series whose headers have all been read since the last partial. */
  readonly enrichedSeriesUIDs?: readonly string[]
  readonly seriesEnrichedCount?: number
  readonly seriesEnrichedTotal?: number
}

/**
 * Arrives after every partial that belongs to it. When the last of them was of phase "bootstrap", the headers are still
 * to be read: partials go on until one of phase "complete".
 */
export type ScanResult = ScanCounts & ScanOmissions & {
  /** Files that are no DICOM, and those that are but cannot be listed. */
  readonly rejectedFiles: number
  readonly warnings: readonly string[]
}

export type FileRefusal = {
  readonly filePath: string
  readonly reason: RefusalReason
}

export type RefusalReason =
  /** It cannot be opened or read. */
  | 'unreadable'
  | 'tooLarge'
  | 'notDicom'
  /** It has no content, as where copying broke off. */
  | 'empty'
  /** It says that it is DICOM, but ends too soon or makes no sense. */
  | 'unparsable'
  /** It belongs to no study or no series. */
  | 'unidentified'
  /** Reading it took too long, or ended the process that read it, also on a second try. */
  | 'abandoned'
  /** The DICOMDIR names it, but it is not there. */
  | 'missing'
  /** Links are not followed. */
  | 'link'
  /** Nor are archives in a folder, or in an archive, unpacked. */
  | 'archive'

/** The warning that says a whole series was opened for one chosen file. */
export const SINGLE_FILE_SERIES_FALLBACK = 'singleFileSeriesFallback'

export type CdOpenCode = 'NO_DISC' | 'CANCELED' | 'CD_IN_USE' | 'READ_ERROR' | 'NO_DICOM'

export type CdOpenResult =
  | { readonly ok: true; readonly mountPath?: string; readonly scan?: ScanResult }
  | { readonly ok: false; readonly code: CdOpenCode }

export type CdFillRow = {
  readonly seriesUID: string
  readonly loaded: number
  readonly total: number
  /** Files that could not be read: nothing more is to be waited for. */
  readonly failed?: number
}

export type CdFillStatus = {
  readonly exclusive: boolean
  readonly complete: boolean
  readonly rows: readonly CdFillRow[]
  readonly interleave: number
  readonly leftover: number
}

export type OpenReadStats = {
  readonly bytes: number
  readonly ms: number
  readonly hits: number
  readonly misses: number
}
