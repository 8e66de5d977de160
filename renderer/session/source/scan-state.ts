/** What is known of the open source while the host scans it, and how that changes with what the host says. */
import type { SourceType } from '#shared/studies/library-records.ts'
import type { ScanPartial, ScanProgress, ScanResult } from '#shared/studies/scan-records.ts'
import { progressUidFor } from '#shared/studies/series-queries.ts'
import type { DicomIndex, IndexSeries } from '#shared/studies/study-index.ts'
import type { OpenedSource } from '#shared/windows/window-records.ts'

type ScanStatus = 'idle' | 'scanning' | 'done' | 'error'

export type ScanSessionState = {
  /**
   * Grows by one each time that a source is opened or left. Work that has taken a while compares it to find out whether the
   * same source is still open, and what is kept for one source is dropped when it changes.
   */
  readonly epoch: number
  readonly scanStatus: ScanStatus
  readonly scanSource: SourceType | null
  /** The folder, file, archive or disc that the user chose. */
  readonly openedPath: string | null
  /** All sources that were opened together. The first is that of `openedPath`. */
  readonly openedSources: readonly OpenedSource[]
  /** The numbers of files found so far. Null until the first of them is known. */
  readonly scan: ScanResult | null
  /** How many of the files that have arrived hold nothing to show. */
  readonly skippedFiles: number
  /** All that was found so far. Patients, studies and series that do not change stay the same objects. */
  readonly index: DicomIndex | null
  /** Whether all files are listed and the host still reads their headers. */
  readonly scanEnriching: boolean
  /** How many series have had their headers read. */
  readonly seriesEnrichProgress: { readonly count: number; readonly total: number } | null
  readonly enrichedSeriesUIDs: ReadonlySet<string>
  /** Null while the host neither searches for files nor reads headers. */
  readonly scanProgress: ScanProgress | null
  /** How many of several archives are unpacked, until the search for files in them begins. */
  readonly unpacking: { readonly done: number; readonly total: number } | null
  /** When the source was chosen, by `Date.now()`. */
  readonly startedAt: number | null
  /** Whether a cell has shown an image of this source. */
  readonly firstImageShown: boolean
  /** Whether a cell has shown an image, or found that it can show none. Work that would have delayed the first image may begin then. */
  readonly firstImageSettled: boolean
  /** Whether the user has done anything since the source was opened. */
  readonly isTouched: boolean
  /** Whether the user has cancelled the scan, so that the source may hold more than is listed. */
  readonly isCutShort: boolean
}

export const initialScanState: ScanSessionState = {
  epoch: 0,
  scanStatus: 'idle',
  scanSource: null,
  openedPath: null,
  openedSources: [],
  scan: null,
  skippedFiles: 0,
  index: null,
  scanEnriching: false,
  seriesEnrichProgress: null,
  enrichedSeriesUIDs: new Set(),
  scanProgress: null,
  unpacking: null,
  startedAt: null,
  firstImageShown: false,
  firstImageSettled: false,
  isTouched: false,
  isCutShort: false,
}

/** Whether anything was found that can be listed. */
export const hasStudies = ({ index }: Pick<ScanSessionState, 'index'>): boolean => index !== null && index.patients.length > 0

/** Whether files are still being searched for or headers read. Meanwhile nothing can be dropped on the window. */
export function isBusy({ scanStatus, scanEnriching }: Pick<ScanSessionState, 'scanStatus' | 'scanEnriching'>): boolean {
  return scanStatus === 'scanning' || scanEnriching
}

/** Whether the scan may still find images of the series, or find that one of its files holds several. */
export function isSeriesGrowing(session: Pick<ScanSessionState, 'scanStatus' | 'scanEnriching' | 'enrichedSeriesUIDs'>, series: IndexSeries): boolean {
  return isBusy(session) && !session.enrichedSeriesUIDs.has(progressUidFor(series))
}

/** The state after a partial result, given the index that already holds its records. */
export function afterPartial(state: ScanSessionState, partial: ScanPartial, index: DicomIndex): ScanSessionState {
  const { folderPath, totalFiles, dicomFiles, displayableFiles, documentFiles, phase, refusedFiles, refusals, cutSeriesUIDs, fileLimit } = partial
  const { scan, scanProgress, scanStatus } = state
  const next: ScanSessionState = {
    ...state,
    index,
    scan: {
      rejectedFiles: 0,
      warnings: [],
      ...scan,
      folderPath,
      totalFiles: Math.max(totalFiles, scan?.totalFiles ?? 0),
      dicomFiles,
      displayableFiles,
      documentFiles,
      ...(phase === 'complete' && { refusedFiles, refusals, cutSeriesUIDs, fileLimit }),
    },
  }
  if (phase === 'complete') {
    if (scanStatus === 'scanning') return next
    return { ...next, scanEnriching: false, scanProgress: null, seriesEnrichProgress: null }
  }
  const enriched = partial.enrichedSeriesUIDs ?? []
  const total = partial.seriesEnrichedTotal ?? 0
  const expected = partial.totalFilesExpected ?? scanProgress?.totalFilesExpected
  return {
    ...next,
    scanEnriching: scanStatus === 'done',
    scanProgress: {
      filesProcessed: totalFiles,
      dicomFilesFound: dicomFiles,
      ...(expected === undefined ? {} : { totalFilesExpected: expected }),
      ...(scanProgress?.slowOpenHint && { slowOpenHint: true }),
    },
    seriesEnrichProgress: total > 0 ? { count: partial.seriesEnrichedCount ?? 0, total } : next.seriesEnrichProgress,
    enrichedSeriesUIDs: enriched.length > 0 ? new Set([...next.enrichedSeriesUIDs, ...enriched]) : next.enrichedSeriesUIDs,
  }
}

/** The state after the host's reply, which ends the search for files. With `scanEnriching`, headers are still being read. */
export function afterReply(state: ScanSessionState, reply: ScanResult, index: DicomIndex, scanEnriching: boolean): ScanSessionState {
  const { scanProgress, scan: told } = state
  const { rejectedFiles, warnings } = reply
  // Partial results that came before the reply may be newer than it, so their counts stand.
  const scan = { ...reply, ...told, totalFiles: Math.max(reply.totalFiles, told?.totalFiles ?? 0), rejectedFiles, warnings }
  return {
    ...state,
    scan,
    index,
    scanStatus: 'done',
    scanEnriching,
    scanProgress: scanEnriching
      ? { filesProcessed: scanProgress?.filesProcessed ?? 0, dicomFilesFound: scan.dicomFiles, totalFilesExpected: scan.totalFiles }
      : null,
  }
}
