/**
 * The source that the window has open, from the moment at which it is chosen. The host sends what it finds in portions, and
 * each portion is added to the index, from which all others read.
 */
import { useStore } from 'zustand'
import { createStore } from 'zustand/vanilla'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { MAX_RECORDS_PER_PARTIAL } from '#shared/settings/limits.ts'
import type { SourceType } from '#shared/studies/library-records.ts'
import type { ScanPartial, ScanProgress, ScanResult } from '#shared/studies/scan-records.ts'
import { finish } from '#shared/steps.ts'
import type { OpenedSource } from '#shared/windows/window-records.ts'
import { endAll } from '../../ui/index.ts'
import { arriveRecords, type ArrivedRecords } from './arrived-records.ts'
import { explainChange } from './explain-change.ts'
import { createStretches } from './page-stretches.ts'
import { afterPartial, afterReply, hasStudies, initialScanState, isBusy, type ScanSessionState } from './scan-state.ts'
import { noteHostReading, noteReadingStopped } from './series-load-progress.ts'

export const scanSession = createStore(() => initialScanState)

/** Progress changes many times a second, so a component should select no more than it shows. */
export function useScanSession<T>(select: (state: ScanSessionState) => T): T {
  return useStore(scanSession, select)
}

/** How the page follows the host's scan, beside the state that others read. Each source begins with its own. */
type Following = {
  records: ArrivedRecords
  /** False while messages about the source before may still arrive, which is until the host has ended its scan. */
  isHeard: boolean
  /** The last phase that the host has reached: all files are listed but their headers are still to be read, or all is done. */
  milestone?: Exclude<ScanPartial['phase'], 'metadata'>
  /**
   * What the host has said and the state does not have yet: its last partial result, which names the series whose headers were
   * read in all partial results since, and its reply at the end of the scan.
   */
  untold: { partial?: ScanPartial; reply?: ScanResult }
  /** When the index was last brought up to date, by `performance.now()`. */
  listedAt: number
}

const followAnew = (): Following => ({ records: arriveRecords(), isHeard: false, untold: {}, listedAt: 0 })
let following = followAnew()

/** The work on the index, which may take long for a large study. */
const listing = createStretches()
/** Partial results may come faster than the page can draw them. Between two updates of the index passes at least this time. */
const LISTING_INTERVAL_MS = 200

function startOver(change: Partial<ScanSessionState>): number {
  const epoch = scanSession.getState().epoch + 1
  listing.drop()
  const begun = followAnew()
  following = begun
  void vexa.cancelScan().then(() => {
    begun.isHeard = true
  })
  scanSession.setState({ ...initialScanState, ...change, epoch }, true)
  return epoch
}

/**
 * Whether the index may wait for more records before it sorts them. It may not once a series is said to be read, since all of
 * its images must be in the list then.
 */
const isMoreToCome = ({ phase, enrichedSeriesUIDs }: ScanPartial) => phase === 'metadata' && !enrichedSeriesUIDs?.length

/** Takes the next of the host's messages into the state. The reply comes last, after all records. */
function tellNext(): void {
  const { partial, reply } = following.untold
  if (listing.isUnderWay()) return
  if (partial) {
    following.untold = { reply }
    listing.begin(following.records.list(isMoreToCome(partial)), (index) => {
      try {
        scanSession.setState(afterPartial(scanSession.getState(), partial, index), true)
      } finally {
        // If a listener throws, the scan must still go on to its end for all others.
        following.listedAt = performance.now()
        tellNext()
      }
    })
  } else if (reply) {
    following.untold = {}
    const state = scanSession.getState()
    scanSession.setState(afterReply(state, reply, state.index ?? finish(following.records.list()), following.milestone === 'bootstrap'), true)
  }
}

/** Takes all that the host has said into the state at once, however long that takes. */
function tellAll(): void {
  tellNext()
  while (listing.isUnderWay()) listing.finish()
}

function takePartial(partial: ScanPartial): void {
  const state = scanSession.getState()
  if (!following.isHeard || (state.scanStatus !== 'scanning' && state.scanStatus !== 'done')) return
  if (!partial.isDelta) {
    listing.drop()
    following.records = arriveRecords()
    following.untold = {}
  }
  const { records, untold, listedAt } = following
  records.add(partial.instances)
  const skippedFiles = records.countSkipped()
  if (skippedFiles !== state.skippedFiles) scanSession.setState({ skippedFiles })
  if (partial.phase !== 'metadata') following.milestone = partial.phase
  const enrichedSeriesUIDs = [...(untold.partial?.enrichedSeriesUIDs ?? []), ...(partial.enrichedSeriesUIDs ?? [])]
  untold.partial = { ...partial, enrichedSeriesUIDs }
  // A full message means that the next one is already on its way.
  const isNextUnderWay = isMoreToCome(untold.partial) && partial.instances.length === MAX_RECORDS_PER_PARTIAL
  if (isNextUnderWay && hasStudies(state) && performance.now() < listedAt + LISTING_INTERVAL_MS) return
  tellNext()
}

function takeProgress(scanProgress: ScanProgress): void {
  const state = scanSession.getState()
  const wasSlow = state.scanProgress?.slowOpenHint
  if (following.isHeard && isBusy(state)) scanSession.setState({ scanProgress: { ...scanProgress, ...(wasSlow && { slowOpenHint: true }) } })
}

/** Counts the records that have arrived, for a scan that ends early. The host's own counts are ahead of them. */
function countReceived(): Pick<ScanSessionState, 'scan' | 'index'> {
  const { scan, index } = scanSession.getState()
  const { records } = following
  return { scan: scan && { ...scan, ...records.count() }, index: index && finish(records.list()) }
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

  /** Ends the scan after a failure of what lies at the path. What was found before it stays listed. */
  fail(openedPath = scanSession.getState().openedPath): void {
    tellAll()
    scanSession.setState({
      ...countReceived(), openedPath, scanStatus: 'error', scanProgress: null, scanEnriching: false, seriesEnrichProgress: null,
    })
  },

  /**
   * Takes the host's reply, which follows after all records. If the records are only those in the directory of a disc, the
   * headers are still read afterwards.
   */
  complete(reply: ScanResult): void {
    following.untold.reply = reply
    tellNext()
  },

  /** Ends the scan because the user has cancelled it. What was found so far stays listed. */
  stop(): void {
    void vexa.cancelScan()
    following.isHeard = false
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
    if (!scanSession.getState().firstImageShown) scanSession.setState({ firstImageShown: true, firstImageSettled: true })
  },

  /** Call when a cell can show none of its images. */
  noteNoImage(): void {
    if (!scanSession.getState().firstImageSettled) scanSession.setState({ firstImageSettled: true })
  },

  /** Call when the user has done anything in the window. */
  noteTouch(): void {
    if (!scanSession.getState().isTouched) scanSession.setState({ isTouched: true })
  },

  /** All records of the open source, in the order in which they arrived. */
  instances: (): Iterable<InstanceRecord> => following.records.all(),
}

/** Listens to what the host says of the source. Answers the function that ends it. */
export function followScan(): () => void {
  return endAll([
    vexa.onScanPartial(takePartial),
    vexa.onSourceChanged((change) => explainChange(scanSession.getState(), change)),
    vexa.onScanProgress(takeProgress),
    vexa.onCdFillProgress((rows) => following.isHeard && noteHostReading(rows)),
  ])
}
