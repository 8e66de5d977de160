/** Leaves the open source, and begins with the next one. */
import { createStore } from 'zustand/vanilla'
import type { SourceType } from '#shared/studies/library-records.ts'
import type { ScanResult } from '#shared/studies/scan-records.ts'
import type { OpenedSource } from '#shared/windows/window-records.ts'
import { reportUsage } from '../../analytics/index.ts'
import { clearOpenIssueCounts, releaseImageIdsForSeriesExcept, resetTrackedImageIds } from '../../imaging/index.ts'
import { cancelLeave, leaveStudy, losesWithStudy } from '../../leaving/index.ts'
import { forgetAllDrawings, forgetCalibrations } from '../../tools/index.ts'
import { isolated } from '../../ui/index.ts'
import { emptyGrid } from '../cells/grid.ts'
import { advancedWindow, leaveAdvancedWindow } from '../cells/launch-advanced-window.ts'
import { scanSession, scanSessionApi } from '../source/scan-session.ts'
import { clearSeriesLoadProgress } from '../source/series-load-progress.ts'
import { clearMessages, showError } from '../source/window-messages.ts'
import { recordOpened } from './library-entries.ts'
import { failedSource, isScanCancelled, Refusal, SCAN_FAILED } from './refusals.ts'

/** Removes all that the page keeps of the open study. */
function clearStudy(): void {
  clearMessages()
  clearOpenIssueCounts()
  clearSeriesLoadProgress()
  emptyGrid()
  forgetAllDrawings()
  forgetCalibrations()
  resetTrackedImageIds()
  releaseImageIdsForSeriesExcept([])
}

/** Leaves the open source, after the user was asked about what he would lose. */
export const goHome = (): void => leaveStudy(leaveSource)

function leaveSource(): void {
  scanSessionApi.reset()
  leaveAdvancedWindow()
  clearStudy()
}

/** Grows by one each time that the user has deleted all data that the program keeps of patients, in this window or another. */
export const localDataCleared = createStore(() => 0)

/** Leaves the source without asking, since the user has already agreed to lose all data. */
export function noteLocalDataCleared(): void {
  localDataCleared.setState((count) => count + 1, true)
  // A question that is still open could save lesions of what has just been deleted.
  cancelLeave()
  leaveSource()
}

/** Counts what the user has asked for. To close a source is no such wish, since what he has dropped before may still be coming. */
let lastWish = 0

/** Call when the user asks for a source that the host has to look at first. Answers whether he has asked for another one since. */
export function noteWish(): () => boolean {
  const wish = ++lastWish
  return () => wish !== lastWish
}

const mayLeaveSource = () => new Promise<boolean>((resolve) => leaveStudy(() => resolve(true), () => resolve(false)))

/** Ends the search for files, or the reading of their headers. What was found by then stays listed. */
export function cancelOpen(): void {
  const { index, scanStatus, scanSource, openedPath } = scanSession.getState()
  if (!index || index.patients.length === 0) return goHome()
  scanSessionApi.stop()
  // If only headers were still being read, the source is in the history already.
  if (scanStatus === 'scanning' && scanSource && openedPath) void recordOpened(scanSource, openedPath)
}

/**
 * Leaves the open source and opens another one. `prepare` does what this kind of source needs, and answers the host's scan.
 * It must ask `isOver` after each request: if that answers true, the user has cancelled or opened something else, and
 * `prepare` should stop. Answers undefined if the source was not opened.
 */
export async function openSource(
  source: SourceType,
  path: string,
  prepare: (isOver: () => boolean) => Promise<ScanResult | undefined>,
  others?: readonly OpenedSource[],
): Promise<ScanResult | undefined> {
  // After the page has failed, its MPR or 3-D window is still open, and stays so if the new page begins with the same study.
  const isReopened = scanSession.getState().epoch === 0 && advancedWindow.getState().session !== null
  noteWish()
  if (!isReopened && losesWithStudy() && !(await mayLeaveSource())) return undefined
  const epoch = scanSessionApi.begin(source, path, others)
  const isOver = () => {
    const state = scanSession.getState()
    return state.epoch !== epoch || state.scanStatus !== 'scanning'
  }
  try {
    // This stands within the `try`, so that nothing new is opened if the study before cannot be cleared away.
    clearStudy()
    if (!isReopened) leaveAdvancedWindow()
    const scan = await prepare(isOver)
    if (isOver()) return undefined
    if (!scan) throw new Error('The host answered without a scan')
    scanSessionApi.complete(scan)
    return scan
  } catch (error) {
    if (isOver()) return undefined
    if (isScanCancelled(error)) {
      cancelOpen()
      return undefined
    }
    const refusal = error instanceof Refusal ? error : undefined
    if (!refusal) console.error('The source could not be opened:', error)
    reportUsage({ type: 'openFailed', reason: refusal?.kind ?? 'error', ...(refusal?.disc && { disc: refusal.disc }), ...(source === 'file' && { path }) })
    const failed = failedSource(error, scanSession.getState().openedSources)
    scanSessionApi.fail(failed?.path)
    const reason = refusal?.message ?? SCAN_FAILED[failed?.kind ?? (others ? 'folder' : source)]
    // Of several sources the user has to know which one to leave out.
    const name = others && failed?.path.split(/[\\/]/).findLast(Boolean)
    showError(name ? (t) => `${isolated(name)}: ${reason(t)}` : reason)
    return undefined
  }
}
