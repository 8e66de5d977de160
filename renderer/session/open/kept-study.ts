/** The host knows what this window has open, so that the study comes back when the page has failed. */
import type { OpenStudy } from '#shared/windows/window-records.ts'
import { endAll } from '../../ui/index.ts'
import { applyLayoutPreset, fillSlots, grid, setActiveSlot } from '../cells/grid.ts'
import { advancedWindow } from '../cells/launch-advanced-window.ts'
import { findSeries } from '../source/find-series.ts'
import { scanSession, scanSessionApi } from '../source/scan-session.ts'
import { showNotice } from '../source/window-messages.ts'
import { goHome, openAgain } from './open-sources.ts'

/**
 * A study that came back is kept again only once the page has stood for so long. If the page fails earlier, it may be the
 * study that it cannot bear, and the user is to find a window that works.
 */
const STANDS_AFTER_MS = 60_000

/** The open whose study has come back and is not kept yet. */
let epochOnTrial: number | undefined

function studyNow(): OpenStudy | null {
  const { openedSources: sources } = scanSession.getState()
  const { layoutPreset, activeSlot, cells } = grid.getState()
  return sources.length > 0 ? { sources, layoutPreset, activeSlot, series: cells.map((cell) => cell?.seriesUID ?? null) } : null
}

function tellHost(): void {
  if (scanSession.getState().epoch !== epochOnTrial) void vexa.keepStudy(studyNow())
}

/** Answers the function that ends it, which a page that has failed calls as well. */
export function followOpenStudy(): () => void {
  const timer = setTimeout(() => {
    epochOnTrial = undefined
    tellHost()
  }, STANDS_AFTER_MS)
  return endAll([
    () => clearTimeout(timer),
    scanSession.subscribe((now, before) => now.epoch !== before.epoch && tellHost()),
    grid.subscribe((now, before) => {
      if (now.cells !== before.cells || now.layoutPreset !== before.layoutPreset || now.activeSlot !== before.activeSlot) tellHost()
    }),
  ])
}

/** Puts the series of that open where they stood, as soon as all are listed, unless the user begins to do something else. */
function arrange({ layoutPreset, activeSlot, series }: OpenStudy, epoch: number): void {
  const end = scanSession.subscribe(({ epoch: now, index, scanStatus, isTouched }) => {
    if (now > epoch || isTouched || scanStatus === 'error') return end()
    if (!index) return
    if (grid.getState().layoutPreset !== layoutPreset) applyLayoutPreset(layoutPreset)
    const isListed = (uid: string | null | undefined) => findSeries(index, uid ?? null) !== undefined
    if (scanStatus === 'scanning' && !series.every((uid) => uid === null || isListed(uid))) return
    end()
    setActiveSlot(activeSlot)
    fillSlots(grid.getState().cells.map((cell, slot) => (isListed(series[slot]) ? series[slot]! : (cell?.seriesUID ?? null))))
    // The end of the scan would choose others.
    scanSessionApi.noteTouch()
  })
}

/** Call when the page starts. Answers whether something is being opened. */
export async function reopenStudy(): Promise<boolean> {
  const kept = await vexa.takeKeptStudy()
  const { epoch } = scanSession.getState()
  // The user may have been faster.
  if (!kept || epoch > 0) return epoch > 0
  if (kept.hasFailedAgain) {
    goHome()
    showNotice((t) => t('pageFailure.notReopened'))
    return false
  }
  advancedWindow.setState({ session: kept.advancedWindow })
  epochOnTrial = epoch + 1
  arrange(kept.study, epochOnTrial)
  void openAgain(kept.study.sources)
  return true
}
