/** Tells the statistics how openings go. Only where there are any. */
import { isDisplayableInstance, isNonImageKind } from '#shared/images/instance-predicates.ts'
import { wasFrameCountTruncated } from '#shared/settings/limits.ts'
import { countParentImageSeries } from '#shared/studies/series-queries.ts'
import { reportUsage } from '../../analytics/index.ts'
import { noteIssue, takeOpenIssueCounts } from '../../imaging/index.ts'
import {
  activeSeriesUID, followCells, grid, isFullyLoaded, loosePathKey, scanSession, scanSessionApi, seriesLoadProgress,
  type ScanSessionState,
} from '../../session/index.ts'
import { endAll } from '../../ui/index.ts'
import { getFirstImageStage } from '../../viewer/index.ts'
import { computeContentMix } from './content-mix.ts'
import { afterNote, LOAD_SLOW_THRESHOLDS_MS, startOfLoad, type LoadNote, type LoadRecord } from './load-timing.ts'

/**
 * The opening that is being followed. While it is null, notes are dropped.
 */
let record: LoadRecord | null = null
let timers: readonly ReturnType<typeof setTimeout>[] = []
/**
 * Outlives the single opening: `end` leaves it alone, so a later opening of the same path counts
 * as reopened.
 */
const openedBefore = new Set<string>()

/**
 * Replaces the record before the reports go out. `at` lets a caller give the moment when something
 * happened, if it can only be noted later.
 */
function note(event: LoadNote, at = Date.now()): void {
  if (!record) return
  const after = afterNote(record, event, at)
  record = after.record
  for (const report of after.reports) reportUsage(report)
}

function end(): void {
  record = null
  for (const timer of timers) clearTimeout(timer)
}

/**
 * Ends the previous opening first, or its timers would add their waits to the new record. A
 * session without source or path is not followed.
 */
function begin({ epoch, scanSource, openedPath }: ScanSessionState): void {
  end()
  if (!scanSource || !openedPath) return
  const key = loosePathKey(openedPath)
  // Asked before the key is added, since otherwise even a first opening would count as a
  // reopening.
  reportUsage({ type: 'openStarted', source: scanSource, isReopened: openedBefore.has(key) })
  openedBefore.add(key)
  record = startOfLoad(epoch, scanSource, Date.now())
  // The stage is read when the timer fires, so it tells where the opening is stuck at that moment.
  timers = LOAD_SLOW_THRESHOLDS_MS.map((ms) => setTimeout(() => note({ type: 'waited', ms, stage: getFirstImageStage() }), ms))
  // The answer may arrive after another source was opened, hence the comparison of epochs. A
  // failure just leaves the drive kind unreported.
  void vexa.getDriveKind(openedPath).then((driveKind) => record?.epoch === epoch && reportUsage({ type: 'openRead', driveKind }), () => {})
}

/**
 * Without a hit or a miss there was no read to measure, and nothing is reported.
 */
async function noteReadSpeed(epoch: number): Promise<void> {
  const { bytes, ms, hits, misses, cacheWarm } = await vexa.getOpenReadStats()
  if (record?.epoch === epoch && hits + misses > 0) reportUsage({ type: 'openRead', bytes, ms, isWarm: cacheWarm })
}

/**
 * Closes the scanning part of an opening: either the contents are noted and the record lives on,
 * or there are no images and it ends.
 */
async function finishScan({ epoch, scan, index, scanEnriching, isCutShort }: ScanSessionState): Promise<void> {
  // Taken before the wait below, so that asking for the read speed does not lengthen the scan. If
  // the scan ends after 3000 ms and the answer takes 300 ms, 3000 is reported.
  const at = Date.now()
  // Noted before the wait too. The headers may be complete during it, and a late `enriching` would
  // set the state back from done to running.
  if (scanEnriching) note({ type: 'enriching' })
  const instances = [...scanSessionApi.instances()]
  const images = instances.filter(isDisplayableInstance)
  await noteReadSpeed(epoch).catch((error: unknown) => console.warn('The speed of reading is not known:', error))
  // The wait may have outlived this opening, whose record is then gone or replaced.
  if (record?.epoch !== epoch || !scan || !index) return
  for (const { numberOfFrames } of images) if (wasFrameCountTruncated(numberOfFrames)) noteIssue('frame_count_truncated')
  if (images.length > 0) {
    const contents = { images, seriesCount: countParentImageSeries(index) }
    note({ type: 'scanned', contents, mix: computeContentMix(instances, index) }, at)
  } else {
    // A source that holds just documents or other non-image kinds is not a failure, but without
    // images there is nothing further to time.
    const isEmpty = !instances.some(({ kind }) => isNonImageKind(kind))
    const files = { total: scan.totalFiles, dicom: scan.dicomFiles, rejected: scan.rejectedFiles }
    // The path goes along only when a single file was opened.
    const path = record.source === 'file' ? { path: scanSession.getState().openedPath ?? '' } : {}
    if (isEmpty && !isCutShort) reportUsage({ type: 'openFailed', reason: 'no_viewable', files, instances, ...path })
    end()
  }
  reportIssues()
}

const reportIssues = () => reportUsage({ type: 'openIssues', reasonCounts: takeOpenIssueCounts() })

function failScan(): void {
  reportIssues()
  end()
}

/**
 * A new epoch takes precedence: other changes in the same update are not looked at.
 */
function followSession(now: ScanSessionState, before: ScanSessionState): void {
  if (now.epoch !== before.epoch) return begin(now)
  if (now.scanStatus !== before.scanStatus && now.scanStatus === 'done') void finishScan(now)
  if (now.scanStatus !== before.scanStatus && now.scanStatus === 'error') failScan()
  // Headers count as complete only if reading them was not cut short.
  if (before.scanEnriching && !now.scanEnriching && !now.isCutShort) note({ type: 'enriched' })
}

/**
 * The grid also changes for other reasons, so a series that is already in focus is not noted
 * again.
 */
function noteFocus(): void {
  const seriesUID = activeSeriesUID(grid.getState())
  if (seriesUID && seriesUID !== record?.focusedUID) note({ type: 'focused', seriesUID })
}

async function noteFilled(epoch: number): Promise<void> {
  const { interleave, leftover } = await vexa.getCdFillStatus()
  if (record?.epoch === epoch) note({ type: 'filled', interleave, leftover })
}

/** Reports how each opening of a source goes, until the answered function is called. */
export function followLoading(): () => void {
  // Each entry stops something: `end` drops the current record and its timers, the others end a
  // subscription.
  return endAll([
    end,
    scanSession.subscribe(followSession),
    grid.subscribe(noteFocus),
    followCells(({ seriesUID, loader }) =>
      loader.state.subscribe(({ phase }, before) => phase === 'ready' && before.phase !== 'ready' && note({ type: 'shown', seriesUID }))),
    seriesLoadProgress.subscribe(({ bySeries, byHost }) => {
      if (!record) return
      const { focusedUID, epoch, source, fillComplete, loadedSeries } = record
      if (focusedUID && !loadedSeries.has(focusedUID) && isFullyLoaded(bySeries.get(focusedUID))) note({ type: 'loaded', seriesUID: focusedUID })
      // `every` is true for an empty list, hence the check of the size. Several updates may ask
      // before the first answer is in; `afterNote` ignores all but the first `filled`.
      if (source === 'cd' && !fillComplete && byHost.size > 0 && [...byHost.values()].every(isFullyLoaded)) void noteFilled(epoch)
    }),
  ])
}
