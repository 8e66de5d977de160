import type { InstanceRecord } from '../images/instance-record.ts'

export type ScanProgress = {
  readonly filesProcessed: number
  readonly dicomFilesFound: number
  /** How many files the scan will process. It is left out as long as the scan cannot tell. */
  readonly totalFilesExpected?: number
  /** Set if the disc is slow to read. This then holds for the rest of the scan, also where later records do not say so. */
  readonly slowOpenHint?: boolean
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
   * The number of things that cannot be listed: files that are DICOM, or should be by their names or by the DICOMDIR;
   * folders that cannot be read; and links where images might be.
   */
  readonly refusedFiles?: number
  /** Why the first hundred of the refused files are not listed. */
  readonly refusals?: readonly FileRefusal[]
  /** Series that may have more images than are listed, because files beside theirs could not be read. */
  readonly cutSeriesUIDs?: readonly string[]
  /** Present when the source holds more files than this limit. The rest was not read. */
  readonly fileLimit?: number
}

/**
 * Carries records of a scan; nothing else does. A large change arrives as several partials, so that neither side stops
 * for it. The counters always describe the whole scan. What the scan leaves out is known with the last partial, whose
 * phase is "complete".
 */
export type ScanPartial = ScanCounts & ScanOmissions & {
  /** The records that are new or changed. Each replaces the record with the same path that the page holds. */
  readonly instances: readonly InstanceRecord[]
  /** False for the first partial of a scan: the page then drops the records of the scan before. */
  readonly isDelta: boolean
  readonly totalFilesExpected?: number
  readonly phase: 'bootstrap' | 'metadata' | 'complete'
  /** The series whose headers have all been read since the last partial. */
  readonly enrichedSeriesUIDs?: readonly string[]
  readonly seriesEnrichedCount?: number
  readonly seriesEnrichedTotal?: number
}

/**
 * The outcome of a scan, which arrives after every partial that belongs to it. When the phase of the last partial was
 * "bootstrap", the headers are still to be read: partials go on until one of phase "complete".
 */
export type ScanResult = ScanCounts & ScanOmissions & {
  /** Counts files that are no DICOM, and DICOM files that cannot be listed. */
  readonly rejectedFiles: number
  readonly warnings: readonly string[]
}

export type FileRefusal = {
  readonly filePath: string
  readonly reason: RefusalReason
}

export type RefusalReason =
  /** The file cannot be opened or read. */
  | 'unreadable'
  | 'tooLarge'
  | 'notDicom'
  /** The file has no content, as where copying broke off. */
  | 'empty'
  /** The file says that it is DICOM, but ends too soon or makes no sense. */
  | 'unparsable'
  /** The file names no study or no series. */
  | 'unidentified'
  /** Reading the file took too long or ended the process that read it, also on a second try. */
  | 'abandoned'
  /** The DICOMDIR names the file, but it does not exist. */
  | 'missing'
  /** Links are not followed. */
  | 'link'
  /** Archives are not unpacked where they lie in a folder or in another archive. */
  | 'archive'

/** This warning says that a whole series was opened although a single file was chosen. */
export const SINGLE_FILE_SERIES_FALLBACK = 'singleFileSeriesFallback'

/** The warning of a scan that a DICOMDIR has led to its files says so in these words. */
export const VIA_DICOMDIR = 'via DICOMDIR'

export type CdOpenCode = 'NO_DISC' | 'CANCELED' | 'CD_IN_USE' | 'READ_ERROR' | 'NO_DICOM'

export type CdOpenResult =
  | { readonly ok: true; readonly mountPath?: string; readonly scan?: ScanResult }
  | { readonly ok: false; readonly code: CdOpenCode }

export type CdFillRow = {
  readonly seriesUID: string
  readonly loaded: number
  readonly total: number
  /** Counts files that could not be read. The page does not wait for them. */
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
  /** Whether all that was read came from memory. */
  readonly cacheWarm: boolean
}
