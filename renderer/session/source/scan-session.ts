/**
 * The one source that the window has open, from the moment it is chosen. The ways of opening command it, the host's
 * progress and partial results fill it, and everything else reads it.
 */
import { useStore } from 'zustand'
import { createStore } from 'zustand/vanilla'
import { countDisplayableInstances, countDocumentInstances } from '#shared/images/instance-predicates.ts'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { MAX_RECORDS_PER_PARTIAL } from '#shared/settings/limits.ts'
import type { SourceType } from '#shared/studies/library-records.ts'
import type { ScanPartial, ScanProgress, ScanResult } from '#shared/studies/scan-records.ts'
import { progressUidFor } from '#shared/studies/series-queries.ts'
import { finish, type Steps } from '#shared/steps.ts'
import { createIndexBuilder, LONG_SERIES, type DicomIndex, type IndexSeries } from '#shared/studies/study-index.ts'
import type { OpenedSource } from '#shared/windows/window-records.ts'
import { endAll } from '../../ui/index.ts'
import { lookAhead } from '../../viewer/index.ts'
import { listedSeries } from './find-series.ts'
import { noteHostReading, noteReadingStopped } from './series-load-progress.ts'
import { createStretches } from './stretches.ts'
import { showStrip } from './window-messages.ts'

type ScanStatus = 'idle' | 'scanning' | 'done' | 'error'

export type ScanSessionState = {
  /**
   * The number of the open. It grows when a source is opened or left and never otherwise: whoever waits for something
   * compares it afterwards, and whoever keeps something for one open forgets it when it changes.
   */
  readonly epoch: number
  readonly scanStatus: ScanStatus
  readonly scanSource: SourceType | null
  /** The folder, file, archive or disc that the user chose. */
  readonly openedPath: string | null
  /** The same, with those that were opened together with it. */
  readonly openedSources: readonly OpenedSource[]
  /** The counts so far; null until something is known. */
  readonly scan: ScanResult | null
  /** Unchanged patients, studies and series stay the same objects from one partial result to the next. */
  readonly index: DicomIndex | null
  /** The source is listed, and the host still reads its headers. */
  readonly scanEnriching: boolean
  readonly seriesEnrichProgress: { readonly count: number; readonly total: number } | null
  readonly enrichedSeriesUIDs: ReadonlySet<string>
  /** Present while there is activity to show. */
  readonly scanProgress: ScanProgress | null
  /** By `Date.now()`. */
  readonly startedAt: number | null
  /** Some cell has shown the first image of this open: what would compete with it may start. */
  readonly firstImageShown: boolean
  /** Since then the user has pressed, turned or typed something: what is on screen stays as it is. */
  readonly isTouched: boolean
  /** The user has ended the scan, or the reading behind it: there may be more than is listed. */
  readonly isCutShort: boolean
}

export const initialScanState: ScanSessionState = {
  epoch: 0,
  scanStatus: 'idle',
  scanSource: null,
  openedPath: null,
  openedSources: [],
  scan: null,
  index: null,
  scanEnriching: false,
  seriesEnrichProgress: null,
  enrichedSeriesUIDs: new Set(),
  scanProgress: null,
  startedAt: null,
  firstImageShown: false,
  isTouched: false,
  isCutShort: false,
}

export const scanSession = createStore(() => initialScanState)

/** Select as little as the component shows: progress changes many times a second. */
export function useScanSession<T>(select: (state: ScanSessionState) => T): T {
  return useStore(scanSession, select)
}

/** There is something to look at. */
export const hasStudies = ({ index }: Pick<ScanSessionState, 'index'>): boolean => index !== null && index.patients.length > 0

/** Something is being opened: other sources wait. */
export function isBusy({ scanStatus, scanEnriching }: Pick<ScanSessionState, 'scanStatus' | 'scanEnriching'>): boolean {
  return scanStatus === 'scanning' || scanEnriching
}

/** A scan may still find images of the series, or tell that a file has more than one. */
export function isSeriesGrowing(session: Pick<ScanSessionState, 'scanStatus' | 'scanEnriching' | 'enrichedSeriesUIDs'>, series: IndexSeries): boolean {
  return isBusy(session) && !session.enrichedSeriesUIDs.has(progressUidFor(series))
}

/** The state after a partial result, given the index that already holds its records. */
function afterPartial(state: ScanSessionState, partial: ScanPartial, index: DicomIndex): ScanSessionState {
  const { folderPath, totalFiles, dicomFiles, displayableFiles, documentFiles, phase, refusedFiles, refusals, fileLimit } = partial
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
      ...(phase === 'complete' && { refusedFiles, refusals, fileLimit }),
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
    },
    seriesEnrichProgress: total > 0 ? { count: partial.seriesEnrichedCount ?? 0, total } : next.seriesEnrichProgress,
    enrichedSeriesUIDs: enriched.length > 0 ? new Set([...next.enrichedSeriesUIDs, ...enriched]) : next.enrichedSeriesUIDs,
  }
}

function afterReply({ index, scanProgress, scan: told }: ScanSessionState, reply: ScanResult): Partial<ScanSessionState> {
  const scanEnriching = milestone === 'bootstrap'
  const { rejectedFiles, warnings } = reply
  // Headers read since the reply may have been told of before it: they know more.
  const scan = { ...reply, ...told, totalFiles: Math.max(reply.totalFiles, told?.totalFiles ?? 0), rejectedFiles, warnings }
  return {
    scan,
    index: index ?? finish(listRecords()),
    scanStatus: 'done',
    scanEnriching,
    scanProgress: scanEnriching
      ? { filesProcessed: scanProgress?.filesProcessed ?? 0, dicomFilesFound: scan.dicomFiles, totalFilesExpected: scan.totalFiles }
      : null,
  }
}

let builder = createIndexBuilder()
const recordsByPath = new Map<string, InstanceRecord>()
/** Those that the index still lacks. */
let unlisted: InstanceRecord[] = []
let listedAt = 0
const listing = createStretches()
/** What the host has said while the index was being brought up to date: the last partial, with all series that were named as read, and its reply. */
let untold: { partial?: ScanPartial; reply?: ScanResult } = {}
/** Results may come far faster than the page can draw them: then it draws several at once. */
const LISTING_INTERVAL_MS = 200
/** False from a new open until the host has let go of the source before it, whose events may still be on their way. */
let isHeard = false
/** The source is listed and its headers are still to be read, or all is done. */
let milestone: Exclude<ScanPartial['phase'], 'metadata'> | undefined

function forgetRecords(): void {
  builder = createIndexBuilder()
  recordsByPath.clear()
  unlisted = []
  listing.drop()
  untold = {}
}

function startOver(change: Partial<ScanSessionState>): number {
  const epoch = scanSession.getState().epoch + 1
  forgetRecords()
  milestone = undefined
  isHeard = false
  void vexa.cancelScan().then(() => {
    isHeard ||= scanSession.getState().epoch === epoch
  })
  scanSession.setState({ ...initialScanState, ...change, epoch }, true)
  return epoch
}

function* listRecords(isMoreToCome = false): Steps<DicomIndex> {
  const records = unlisted
  unlisted = []
  const index = yield* builder.applyInSteps(records, isMoreToCome)
  for (const { series } of listedSeries(index).values()) if (!series.kind && series.instances.length >= LONG_SERIES) yield* lookAhead(series)
  return index
}

/** Whoever hears that a series has been read finds all of it. */
const isMoreToCome = ({ phase, enrichedSeriesUIDs }: ScanPartial) => phase === 'metadata' && !enrichedSeriesUIDs?.length

/** Brings the state up to what the host has said, in that order. */
function tellNext(): void {
  const { partial, reply } = untold
  if (listing.isUnderWay()) return
  if (partial) {
    untold = { reply }
    listing.begin(listRecords(isMoreToCome(partial)), (index) => {
      try {
        scanSession.setState(afterPartial(scanSession.getState(), partial, index), true)
      } finally {
        // Whoever fails at hearing this must not keep the end of the scan from all others.
        listedAt = performance.now()
        tellNext()
      }
    })
  } else if (reply) {
    untold = {}
    scanSession.setState(afterReply(scanSession.getState(), reply))
  }
}

function tellAll(): void {
  tellNext()
  while (listing.isUnderWay()) listing.finish()
}

function takePartial(partial: ScanPartial): void {
  const state = scanSession.getState()
  if (!isHeard || (state.scanStatus !== 'scanning' && state.scanStatus !== 'done')) return
  if (!partial.isDelta) forgetRecords()
  for (const instance of partial.instances) recordsByPath.set(instance.filePath, instance)
  unlisted.push(...partial.instances)
  if (partial.phase !== 'metadata') milestone = partial.phase
  const enrichedSeriesUIDs = [...(untold.partial?.enrichedSeriesUIDs ?? []), ...(partial.enrichedSeriesUIDs ?? [])]
  untold.partial = { ...partial, enrichedSeriesUIDs }
  // The host had more to tell than one message holds.
  const isNextUnderWay = isMoreToCome(untold.partial) && partial.instances.length === MAX_RECORDS_PER_PARTIAL
  if (isNextUnderWay && hasStudies(state) && performance.now() < listedAt + LISTING_INTERVAL_MS) return
  tellNext()
}

function takeProgress(scanProgress: ScanProgress): void {
  if (isHeard && isBusy(scanSession.getState())) scanSession.setState({ scanProgress })
}

/** What an open that ends early has found: the host's own counts are ahead of the records that it has sent. */
function countReceived(): Pick<ScanSessionState, 'scan' | 'index'> {
  const { scan, index } = scanSession.getState()
  const records = [...recordsByPath.values()]
  const counts = {
    dicomFiles: records.length,
    displayableFiles: countDisplayableInstances(records),
    documentFiles: countDocumentInstances(records),
  }
  return { scan: scan && { ...scan, ...counts }, index: index && finish(listRecords()) }
}

export const scanSessionApi = {
  /** Other sources take the place of the open ones, whose scan ends. Answers the new epoch. */
  begin: (scanSource: SourceType, path: string, others: readonly OpenedSource[] = []): number =>
    startOver({
      scanStatus: 'scanning',
      scanSource,
      openedPath: path,
      openedSources: [{ kind: scanSource, path }, ...others],
      startedAt: Date.now(),
      scanProgress: { filesProcessed: 0, dicomFilesFound: 0 },
    }),

  /** Back to a window without a source. */
  reset: (): number => startOver({}),

  /** What was found before the failure stays listed. */
  fail(): void {
    tellAll()
    scanSession.setState({
      ...countReceived(), scanStatus: 'error', scanProgress: null, scanEnriching: false, seriesEnrichProgress: null,
    })
  },

  /** The host's reply. It comes after the records; where those were only a directory's, their headers follow. */
  complete(reply: ScanResult): void {
    untold.reply = reply
    tellNext()
  },

  /** The user has seen enough: what was found so far is the result. */
  stop(): void {
    void vexa.cancelScan()
    isHeard = false
    noteReadingStopped()
    tellAll()
    // The last of it had arrived.
    if (!isBusy(scanSession.getState())) return
    scanSession.setState({
      ...countReceived(), scanStatus: 'done', scanEnriching: false, scanProgress: null, seriesEnrichProgress: null, isCutShort: true,
    })
  },

  noteFirstImage(): void {
    if (!scanSession.getState().firstImageShown) scanSession.setState({ firstImageShown: true })
  },

  noteTouch(): void {
    if (!scanSession.getState().isTouched) scanSession.setState({ isTouched: true })
  },

  /** Every record of the open source, in the order in which they arrived. */
  instances: (): Iterable<InstanceRecord> => recordsByPath.values(),
}

/** Answers the function that ends it. */
export function followScan(): () => void {
  return endAll([
    vexa.onScanPartial(takePartial),
    // What still comes of the source before is no news of this one.
    vexa.onSourceChanged(() => scanSession.getState().scanStatus !== 'scanning' && showStrip((t) => t('scan.sourceChanged'))),
    vexa.onScanProgress(takeProgress),
    vexa.onCdFillProgress((rows) => isHeard && noteHostReading(rows)),
  ])
}
