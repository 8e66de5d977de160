/** Tells the host what this window has open. If the page fails, the next page asks for it and opens the study again. */
import type { OpenStudy } from '#shared/windows/window-records.ts'
import { endAll } from '../../ui/index.ts'
import { applyLayoutPreset, fillSlots, grid, setActiveSlot } from '../cells/grid.ts'
import { advancedWindow } from '../cells/launch-advanced-window.ts'
import { findSeries } from '../source/find-series.ts'
import { scanSession, scanSessionApi } from '../source/scan-session.ts'
import { showNotice } from '../source/window-messages.ts'
import { goHome } from './change-source.ts'
import { openSources } from './open-sources.ts'

/**
 * A study that was opened again is kept for another time only after this time. If the page fails earlier, the study itself may
 * be the reason, and the next page must begin without it.
 */
const STANDS_AFTER_MS = 60_000

/** The epoch in which a study was opened again that is not kept yet. */
let epochOnTrial: number | undefined

function studyNow(): OpenStudy | null {
  const { openedSources: sources } = scanSession.getState()
  const { layoutPreset, activeSlot, cells } = grid.getState()
  return sources.length > 0 ? { sources, layoutPreset, activeSlot, series: cells.map((cell) => cell?.seriesUID ?? null) } : null
}

function tellHost(): void {
  if (scanSession.getState().epoch !== epochOnTrial) void vexa.keepStudy(studyNow())
}

/** Keeps the host informed. Answers the function that ends it, which is also called when the page fails. */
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

/** Puts the series into the cells where they were, as soon as all are listed. Stops if the user does something else first. */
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
    // Without this, another series might be chosen for the first cell at the end of the scan.
    scanSessionApi.noteTouch()
  })
}

/** Opens the kept study when the page starts. Answers whether anything is being opened, by this or by the user. */
export async function reopenStudy(): Promise<boolean> {
  const kept = await vexa.takeKeptStudy()
  const { epoch } = scanSession.getState()
  // The user may have opened something before the host answered.
  if (!kept || epoch > 0) return epoch > 0
  if (kept.hasFailedAgain) {
    goHome()
    showNotice((t) => t('pageFailure.notReopened'))
    return false
  }
  advancedWindow.setState({ session: kept.advancedWindow })
  epochOnTrial = epoch + 1
  arrange(kept.study, epochOnTrial)
  void openSources(kept.study.sources)
  return true
}
