/**
 * The source that the window has open, from the moment at which it is chosen. The host sends what it finds in portions, and
 * each portion is added to the index, from which all others read.
 */
import { useStore } from 'zustand'
import { createStore } from 'zustand/vanilla'
import { countDisplayableInstances, countDocumentInstances } from '#shared/images/instance-predicates.ts'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { MAX_RECORDS_PER_PARTIAL } from '#shared/settings/limits.ts'
import type { SourceType } from '#shared/studies/library-records.ts'
import type { ScanPartial, ScanProgress, ScanResult } from '#shared/studies/scan-records.ts'
import { finish, type Steps } from '#shared/steps.ts'
import { createIndexBuilder, LONG_SERIES, type DicomIndex } from '#shared/studies/study-index.ts'
import type { OpenedSource } from '#shared/windows/window-records.ts'
import { endAll } from '../../ui/index.ts'
import { lookAhead } from '../../viewer/index.ts'
import { listedSeries } from './find-series.ts'
import { afterPartial, afterReply, hasStudies, initialScanState, isBusy, type ScanSessionState } from './scan-state.ts'
import { noteHostReading, noteReadingStopped } from './series-load-progress.ts'
import { createStretches } from './page-stretches.ts'
import { showStrip, takeBack, type LocalText } from './window-messages.ts'

export const scanSession = createStore(() => initialScanState)

/** Progress changes many times a second, so a component should select no more than it shows. */
export function useScanSession<T>(select: (state: ScanSessionState) => T): T {
  return useStore(scanSession, select)
}

let builder = createIndexBuilder()
const recordsByPath = new Map<string, InstanceRecord>()
/** Records that have arrived but are not in the index yet. */
let unlisted: InstanceRecord[] = []
/** When the index was last brought up to date, by `performance.now()`. */
let listedAt = 0
/** The work on the index, which may take long for a large study. */
const listing = createStretches()
/**
 * What the host has said and the state does not have yet: its last partial result, which names the series whose headers were
 * read in all partial results since, and its reply at the end of the scan.
 */
let untold: { partial?: ScanPartial; reply?: ScanResult } = {}
/** Partial results may come faster than the page can draw them. Between two updates of the index passes at least this time. */
const LISTING_INTERVAL_MS = 200
/** False while messages about the source before may still arrive, which is until the host has ended its scan. */
let isHeard = false
/** The last phase that the host has reached: all files are listed but their headers are still to be read, or all is done. */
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

/**
 * Whether the index may wait for more records before it sorts them. It may not once a series is said to be read, since all of
 * its images must be in the list then.
 */
const isMoreToCome = ({ phase, enrichedSeriesUIDs }: ScanPartial) => phase === 'metadata' && !enrichedSeriesUIDs?.length

/** Takes the next of the host's messages into the state. The reply comes last, after all records. */
function tellNext(): void {
  const { partial, reply } = untold
  if (listing.isUnderWay()) return
  if (partial) {
    untold = { reply }
    listing.begin(listRecords(isMoreToCome(partial)), (index) => {
      try {
        scanSession.setState(afterPartial(scanSession.getState(), partial, index), true)
      } finally {
        // If a listener throws, the scan must still go on to its end for all others.
        listedAt = performance.now()
        tellNext()
      }
    })
  } else if (reply) {
    untold = {}
    const state = scanSession.getState()
    scanSession.setState(afterReply(state, reply, state.index ?? finish(listRecords()), milestone === 'bootstrap'), true)
  }
}

/** Takes all that the host has said into the state at once, however long that takes. */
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
  // A full message means that the next one is already on its way.
  const isNextUnderWay = isMoreToCome(untold.partial) && partial.instances.length === MAX_RECORDS_PER_PARTIAL
  if (isNextUnderWay && hasStudies(state) && performance.now() < listedAt + LISTING_INTERVAL_MS) return
  tellNext()
}

function takeProgress(scanProgress: ScanProgress): void {
  if (isHeard && isBusy(scanSession.getState())) scanSession.setState({ scanProgress })
}

/** Counts the records that have arrived, for a scan that ends early. The host's own counts are ahead of them. */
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
  /** Ends the scan of the open source and begins with another one. Answers the new epoch. */
  begin: (scanSource: SourceType, path: string, others: readonly OpenedSource[] = []): number =>
    startOver({
      scanStatus: 'scanning',
      scanSource,
      openedPath: path,
      openedSources: [{ kind: scanSource, path }, ...others],
      startedAt: Date.now(),
      scanProgress: { filesProcessed: 0, dicomFilesFound: 0 },
    }),

  /** Leaves the open source. Answers the new epoch. */
  reset: (): number => startOver({}),

  /** Ends the scan after a failure. What was found before it stays listed. */
  fail(): void {
    tellAll()
    scanSession.setState({
      ...countReceived(), scanStatus: 'error', scanProgress: null, scanEnriching: false, seriesEnrichProgress: null,
    })
  },

  /**
   * Takes the host's reply, which follows after all records. If the records are only those in the directory of a disc, the
   * headers are still read afterwards.
   */
  complete(reply: ScanResult): void {
    untold.reply = reply
    tellNext()
  },

  /** Ends the scan because the user has cancelled it. What was found so far stays listed. */
  stop(): void {
    void vexa.cancelScan()
    isHeard = false
    noteReadingStopped()
    tellAll()
    // The end of the scan may have been among the messages that were just taken in.
    if (!isBusy(scanSession.getState())) return
    scanSession.setState({
      ...countReceived(), scanStatus: 'done', scanEnriching: false, scanProgress: null, seriesEnrichProgress: null, isCutShort: true,
    })
  },

  noteUnpacking(unpacking: ScanSessionState['unpacking']): void {
    scanSession.setState({ unpacking })
  },

  /** Call when a cell has shown an image. */
  noteFirstImage(): void {
    if (!scanSession.getState().firstImageShown) scanSession.setState({ firstImageShown: true })
  },

  /** Call when the user has done anything in the window. */
  noteTouch(): void {
    if (!scanSession.getState().isTouched) scanSession.setState({ isTouched: true })
  },

  /** All records of the open source, in the order in which they arrived. */
  instances: (): Iterable<InstanceRecord> => recordsByPath.values(),
}

let explained = ''
let explanation: LocalText | undefined

/** The host sends this for every file that it cannot give, but whoever has closed the message is not told again. */
function explainChange(change: 'replaced' | 'gone' | 'back'): void {
  const { epoch, scanStatus } = scanSession.getState()
  if (change === 'back') {
    explained = ''
    return takeBack(explanation)
  }
  const message = `${epoch} ${change}`
  // During a scan it may still be about the source before.
  if (scanStatus === 'scanning' || message === explained) return
  explained = message
  explanation = (t) => t(change === 'gone' ? 'scan.sourceGone' : 'scan.sourceChanged')
  showStrip(explanation)
}

/** Listens to what the host says of the source. Answers the function that ends it. */
export function followScan(): () => void {
  return endAll([
    vexa.onScanPartial(takePartial),
    vexa.onSourceChanged(explainChange),
    vexa.onScanProgress(takeProgress),
    vexa.onCdFillProgress((rows) => isHeard && noteHostReading(rows)),
  ])
}
