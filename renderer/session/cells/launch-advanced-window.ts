/**
 * Opens the windows for MPR, 3-D and curved MPR on a series of this window. While one is open, the cells here are paused and
 * leave memory and graphics to it, and the host keeps the files of the series readable.
 */
import { useStore } from 'zustand'
import { createStore } from 'zustand/vanilla'
import { ADVANCED_WINDOW_KINDS } from '#shared/windows/advanced-window-kinds.ts'
import { parentSeriesUid } from '#shared/studies/series-queries.ts'
import type { IndexSeries } from '#shared/studies/study-index.ts'
import type { AdvancedViewerSession, AdvancedWindowKind, OpenWindowReply } from '#shared/windows/window-records.ts'
import { reportUsage } from '../../analytics/index.ts'
import { cellView, windowFromRange } from '../../imaging/index.ts'
import { replaceAdvancedWindow } from '../../leaving/index.ts'
import { endAll, i18n } from '../../ui/index.ts'
import { overlayPreferences, type Cell, type ListedSeries } from '../../viewer/index.ts'
import { activeCell, grid } from './grid.ts'
import { findSeries, listedSeries } from '../source/find-series.ts'
import { scanSession } from '../source/scan-session.ts'
import { isWholeSeries, wholeSeries } from '../source/whole-series.ts'
import { showNotice, type LocalText } from '../source/window-messages.ts'
import { windowLabels } from './window-labels.ts'

/** What the open MPR, 3-D or curved window works on. The session is null while there is no such window. */
export const advancedWindow = createStore<{ readonly session: AdvancedViewerSession | null }>(() => ({ session: null }))

export function useIsPaused(): boolean {
  return useStore(advancedWindow, ({ session }) => session !== null)
}

/** Each launch has a number, by which an earlier one finds out that it has been overtaken. */
let lastLaunch = 0
/** Whether the host is still opening the window of the last launch. */
let isLaunching = false
/** Set if the earlier window closes during a launch. The cells must then stay paused, because the new window needs them so. */
let hasClosedMeanwhile = false

function refusalMessage(kind: AdvancedWindowKind, reason: string): LocalText {
  if (reason === 'curved_mpr_disabled') return (t) => t('viewer:curvedMpr.disabled')
  if (kind === 'segmentation') return (t) => t('viewer:segmentation.disabled')
  return (t) => t(`viewer:mpr.errors.openFailed.${kind}`)
}

function tellRefusal(kind: AdvancedWindowKind, reason: string): void {
  showNotice(refusalMessage(kind, reason))
  if (kind !== 'segmentation') reportUsage({ type: 'volumeOpened', kind, result: 'fail' })
}

const pinFilesOf = (session: AdvancedViewerSession | null) =>
  vexa.pinSeriesPaths(session?.instances.map(({ filePath }) => filePath) ?? [])

/** Slice, place and window of the cell, with which the other window begins. Undefined before the cell has shown an image. */
function snapshotOf({ seriesUID, viewportId, state, look }: Cell): AdvancedViewerSession['stackSnapshot'] {
  const { sliceIndex, voi: onScreen, saved, presentation } = state.getState()
  // While a saved presentation is on, `voi` is its window for one image. The user's own is in `presentation`.
  const voi = saved.shown && presentation?.range ? windowFromRange(presentation.range) : onScreen
  const point = cellView(viewportId)?.patientPointInMiddle()
  if (sliceIndex === 0 || !voi) return undefined
  return { seriesInstanceUID: seriesUID, sliceIndex, voi, ...(look.suitsVolume() && { suitsVolume: true }), ...(point && { point }) }
}

type Shown = Pick<IndexSeries, 'seriesInstanceUID' | 'instances'>

/** The row that holds the images of the window. Its name changes when a series turns out to have phases, and when these are numbered anew. */
function rowOf({ seriesInstanceUID, instances: [first] }: Shown): ListedSeries | undefined {
  const { index } = scanSession.getState()
  // Of several phases in one file, the window shows the one that it has the name of.
  const rows = index ? [findSeries(index, seriesInstanceUID), ...listedSeries(index).values()] : []
  return rows.find((row) => row?.series.instances.some(({ filePath }) => filePath === first?.filePath)) ?? rows[0]
}

function labelsOf(shown: Shown): AdvancedViewerSession['labels'] {
  const listed = rowOf(shown)
  if (!listed) return undefined
  const active = activeCell(grid.getState())?.listed.getState() ?? listed
  return windowLabels(listed, active, overlayPreferences.getState().patientOnViewportEnabled, i18n.getFixedT(null, 'viewer'))
}

function sessionFor(kind: AdvancedWindowKind, { seriesInstanceUID, modality, instances }: IndexSeries): AdvancedViewerSession {
  const cell = activeCell(grid.getState())
  const snapshot = cell?.seriesUID === seriesInstanceUID ? snapshotOf(cell) : undefined
  const labels = labelsOf({ seriesInstanceUID, instances })
  return {
    kind,
    seriesInstanceUID,
    modality: modality ?? instances[0]?.modality ?? '',
    instances,
    ...(snapshot && { stackSnapshot: snapshot }),
    ...(labels && { labels }),
  }
}

/**
 * The scan may find more images of the series after the window has opened. Then the window is given all of them. If the series turns out to have
 * phases, it gets the one that it shows.
 */
async function completeSeries(kind: AdvancedWindowKind, session: AdvancedViewerSession): Promise<void> {
  const row = rowOf(session)
  if (!row) return
  const series = await wholeSeries(row.series.seriesInstanceUID)
  if (isLaunching || advancedWindow.getState().session !== session) return
  // Meanwhile phases may have taken the place of the series, or another phase its name.
  if (series !== rowOf(session)?.series) return completeSeries(kind, session)
  const { seriesInstanceUID, instances } = session
  // If there are no phases after all, the images make no volume together. The window keeps those that do.
  const makesVolume = series?.phaseOf || parentSeriesUid(seriesInstanceUID) === seriesInstanceUID
  // For the window it stays the same series, or it would begin anew.
  if (series && makesVolume && series.instances.length !== instances.length) void openFor(kind, { ...series, seriesInstanceUID }, { isUnasked: true })
}

/** Another window of this kind closes for it, after the user was asked about what he has drawn there. */
export function launchAdvancedWindow(kind: AdvancedWindowKind, series: IndexSeries): void {
  const { session } = advancedWindow.getState()
  const isOpen = session?.kind === kind && rowOf(session)?.series.seriesInstanceUID === series.seriesInstanceUID
  if (isOpen) void openFor(kind, { ...series, seriesInstanceUID: session.seriesInstanceUID })
  else replaceAdvancedWindow(() => void openFor(kind, series))
}

async function openFor(kind: AdvancedWindowKind, series: IndexSeries, more: Pick<AdvancedViewerSession, 'isUnasked'> = {}): Promise<void> {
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
    // If the study was left meanwhile, the new window must close. If another launch is under way, its window replaces this one.
    if (reply.ok && !isLaunching) void vexa.closeAdvancedWindow()
    return
  }
  isLaunching = false
  if (reply.ok) {
    advancedWindow.setState({ session })
    if (!more.isUnasked && (kind === 'mpr' || kind === 'volume3d')) reportUsage({ type: 'featureUsed', feature: kind })
    void completeSeries(kind, session)
  } else {
    if (hasClosedMeanwhile) advancedWindow.setState({ session: null })
    // Nobody misses the rest of a series in a window that he has closed.
    if (!more.isUnasked || reply.reason !== 'closed') tellRefusal(kind, reply.reason)
  }
  // The host forgets the files to keep when a window closes, and an earlier window that stayed needs its own files again.
  await pinFilesOf(advancedWindow.getState().session)
}

/** Closes the window and frees the cells, because the study is being left. */
export function leaveAdvancedWindow(): void {
  lastLaunch++
  isLaunching = false
  void vexa.closeAdvancedWindow()
  advancedWindow.setState({ session: null })
}

/** The open window names the patient for as long as the user wants that, and tells when the study list highlights somebody else. */
function renewLabels(): void {
  const { session } = advancedWindow.getState()
  const labels = session && labelsOf(session)
  if (labels) void vexa[ADVANCED_WINDOW_KINDS[session.kind].launch]({ ...session, labels, isUnasked: true })
}

const activePatient = (state = grid.getState()) => activeCell(state)?.listed.getState().patient.patientKey

/** Frees the cells when the user closes the window, and tells it whether to name the patient. Answers the function that ends it. */
export function followAdvancedWindow(): () => void {
  return endAll([
    vexa.onAdvancedWindowClosed(() => {
      if (isLaunching) hasClosedMeanwhile = true
      else advancedWindow.setState({ session: null })
    }),
    overlayPreferences.subscribe((now, before) => now.patientOnViewportEnabled !== before.patientOnViewportEnabled && renewLabels()),
    grid.subscribe((now, before) => activePatient(now) !== activePatient(before) && renewLabels()),
    scanSession.subscribe((now) => {
      const { session } = advancedWindow.getState()
      // Somebody may still be copying images into the folder.
      if (session && isWholeSeries(now, session.seriesInstanceUID)) void completeSeries(session.kind, session)
    }),
  ])
}
