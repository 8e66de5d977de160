/**
 * MPR, 3-D and curved windows work on a series of this window. Meanwhile the cells rest, because the series' memory
 * and the graphics are the other window's, and the host keeps the series' files at hand.
 */
import { useStore } from 'zustand'
import { createStore } from 'zustand/vanilla'
import { ADVANCED_WINDOW_KINDS } from '#shared/windows/advanced-window-kinds.ts'
import type { IndexSeries } from '#shared/studies/study-index.ts'
import type { AdvancedViewerSession, AdvancedWindowKind, OpenWindowReply } from '#shared/windows/window-records.ts'
import { reportUsage } from '../../analytics/index.ts'
import { windowFromRange } from '../../imaging/index.ts'
import type { Cell } from '../../viewer/index.ts'
import { activeCell, grid } from './grid.ts'
import { wholeSeries } from '../source/whole-series.ts'
import { showNotice, type LocalText } from '../source/window-messages.ts'

/** The session that the open window works on; null when none is open. */
export const advancedWindow = createStore<{ readonly session: AdvancedViewerSession | null }>(() => ({ session: null }))

export function useIsPaused(): boolean {
  return useStore(advancedWindow, ({ session }) => session !== null)
}

/** The number of the last launch, and whether the host still works on it. */
let lastLaunch = 0
let isLaunching = false
/** The window before closed during a launch: its notice must not wake the cells for the new one. */
let hasClosedMeanwhile = false

function refusalMessage(reason: string): LocalText {
  if (reason === 'curved_mpr_disabled') return (t) => t('viewer:curvedMpr.disabled')
  if (reason === 'segmentation_disabled') return (t) => t('viewer:segmentation.disabled')
  return (t) => t('viewer:mpr.errors.openFailed')
}

const pinFilesOf = (session: AdvancedViewerSession | null) =>
  vexa.pinSeriesPaths(session?.instances.map(({ filePath }) => filePath) ?? [])

/** Nothing before the first image. */
function snapshotOf({ seriesUID, state }: Cell): AdvancedViewerSession['stackSnapshot'] {
  const { sliceIndex, voi: onScreen, saved, presentation } = state.getState()
  // What others have saved for one image is not how the user looks at the series.
  const voi = saved.shown && presentation?.range ? windowFromRange(presentation.range) : onScreen
  return sliceIndex > 0 && voi ? { seriesInstanceUID: seriesUID, sliceIndex, voi } : undefined
}

function sessionFor(kind: AdvancedWindowKind, { seriesInstanceUID, modality, instances }: IndexSeries): AdvancedViewerSession {
  const cell = activeCell(grid.getState())
  const snapshot = cell?.seriesUID === seriesInstanceUID ? snapshotOf(cell) : undefined
  return {
    kind,
    seriesInstanceUID,
    modality: modality ?? instances[0]?.modality ?? '',
    instances,
    ...(snapshot && { stackSnapshot: snapshot }),
  }
}

/** What is found only after the window has opened belongs into its volume too. */
async function completeSeries(kind: AdvancedWindowKind, session: AdvancedViewerSession): Promise<void> {
  const series = await wholeSeries(session.seriesInstanceUID)
  if (!series || series.instances.length === session.instances.length || advancedWindow.getState().session !== session) return
  void launchAdvancedWindow(kind, series, { isUnasked: true })
}

export async function launchAdvancedWindow(
  kind: AdvancedWindowKind, series: IndexSeries, more: Pick<AdvancedViewerSession, 'isUnasked'> = {},
): Promise<void> {
  const launch = ++lastLaunch
  const session = { ...sessionFor(kind, series), ...more }
  isLaunching = true
  hasClosedMeanwhile = false
  let reply: OpenWindowReply
  try {
    await pinFilesOf(session)
    reply = await vexa[ADVANCED_WINDOW_KINDS[kind].launch](session)
  } catch (error) {
    console.error('The window could not be opened:', error)
    reply = { ok: false, reason: 'failed' }
  }
  if (launch !== lastLaunch) {
    // The study was left while the window opened. A later launch takes its place by itself.
    if (reply.ok && !isLaunching) void vexa.closeAdvancedWindow()
    return
  }
  isLaunching = false
  if (reply.ok) {
    advancedWindow.setState({ session })
    void completeSeries(kind, session)
  } else {
    if (hasClosedMeanwhile) advancedWindow.setState({ session: null })
    showNotice(refusalMessage(reply.reason))
    if (kind !== 'segmentation') reportUsage({ type: 'volumeOpened', kind, result: 'fail' })
  }
  // An earlier window that closed meanwhile took the pins with it; one that stayed needs its own again.
  await pinFilesOf(advancedWindow.getState().session)
}

/** Another study opens, or none: its window goes and the cells are free. */
export function leaveAdvancedWindow(): void {
  lastLaunch++
  isLaunching = false
  void vexa.closeAdvancedWindow()
  advancedWindow.setState({ session: null })
}

/** Answers the function that ends it. */
export function followAdvancedWindow(): () => void {
  return vexa.onAdvancedWindowClosed(() => {
    if (isLaunching) hasClosedMeanwhile = true
    else advancedWindow.setState({ session: null })
  })
}
