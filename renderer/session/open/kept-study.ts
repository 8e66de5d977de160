/** Tells the host what this window has open. If the page fails, the next page asks for it and opens the study again. */
import type { FrameReference } from '#shared/dicom/object-records.ts'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import type { OpenStudy } from '#shared/windows/window-records.ts'
import { frameIndexOf, imageIdOfFrame, type ImageId } from '../../imaging/index.ts'
import { endAll } from '../../ui/index.ts'
import { stackFramesOf, type Cell } from '../../viewer/index.ts'
import { followCells } from '../cells/follow-cells.ts'
import { fillSlots, grid } from '../cells/grid.ts'
import { advancedWindow } from '../cells/launch-advanced-window.ts'
import { findSeries } from '../source/find-series.ts'
import { scanSession } from '../source/scan-session.ts'
import { showNotice } from '../source/window-messages.ts'
import { goHome } from './change-source.ts'
import { openSources } from './open-sources.ts'

/**
 * A study that was opened again is kept for another time only after this time. If the page fails earlier, the study itself may
 * be the reason, and the next page must begin without it.
 */
const STANDS_AFTER_MS = 60_000

/** A slice is noted once the user has stopped scrolling for this long. */
const AT_REST_MS = 500

/** The epoch in which a study was opened again that is not kept yet. */
let epochOnTrial: number | undefined

/** The image at which the user is in this cell. The next page has other ids for its images, so it is named as in its file. */
function imageIn(cell: Cell | null): FrameReference | null {
  const imageId = cell?.loader.state.getState().isTouched ? cell.state.getState().imageId : undefined
  if (!cell || !imageId) return null
  const found = stackFramesOf(cell.listed.getState().series.instances).find((frame) => frame.imageId === imageId)
  const sopInstanceUID = found?.instance.sopInstanceUID
  return sopInstanceUID ? { sopInstanceUID, frame: frameIndexOf(imageId) + 1 } : null
}

function studyNow(): OpenStudy | null {
  const { openedSources: sources } = scanSession.getState()
  const { layoutPreset, slotOrder, activeSlot, cells } = grid.getState()
  if (sources.length === 0) return null
  return { sources, layoutPreset, slotOrder, activeSlot, series: cells.map((cell) => cell?.seriesUID ?? null), images: cells.map(imageIn) }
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
  let resting: ReturnType<typeof setTimeout> | undefined
  const tellAtRest = () => {
    clearTimeout(resting)
    resting = setTimeout(tellHost, AT_REST_MS)
  }
  return endAll([
    () => clearTimeout(timer),
    () => clearTimeout(resting),
    followCells((cell) => cell.state.subscribe((now, before) => now.imageId !== before.imageId && tellAtRest())),
    scanSession.subscribe((now, before) => now.epoch !== before.epoch && tellHost()),
    grid.subscribe((now, before) => {
      if (now.cells !== before.cells || now.layoutPreset !== before.layoutPreset || now.activeSlot !== before.activeSlot) tellHost()
    }),
  ])
}

function findImage(instances: readonly InstanceRecord[] = [], image: FrameReference | null | undefined): ImageId | undefined {
  const found = instances.filter(({ sopInstanceUID }) => sopInstanceUID === image?.sopInstanceUID)
  return image ? found.map((instance) => imageIdOfFrame(instance, image.frame)).find(Boolean) : undefined
}

/** Puts the series into the cells where they were, as soon as all are listed. Stops if the user does something else first. */
function arrange({ layoutPreset, slotOrder, activeSlot, series, images }: OpenStudy, epoch: number): void {
  const end = scanSession.subscribe(({ epoch: now, index, scanStatus, isTouched }) => {
    if (now > epoch || isTouched || scanStatus === 'error') return end()
    if (!index) return
    grid.setState({ layoutPreset, slotOrder, activeSlot })
    const isListed = (uid: string | null | undefined) => findSeries(index, uid ?? null) !== undefined
    if (scanStatus === 'scanning' && !series.every((uid) => uid === null || isListed(uid))) return
    end()
    const cells = grid.getState().cells.map((cell, slot) => (isListed(series[slot]) ? series[slot]! : (cell?.seriesUID ?? null)))
    const starts = cells.map((uid, slot) => (uid === series[slot] ? findImage(findSeries(index, uid)?.series.instances, images[slot]) : undefined))
    fillSlots(cells, starts.map((imageId) => ({ imageId })))
    // The first series may have come into its cell by itself.
    for (const [slot, imageId] of starts.entries()) if (imageId) void grid.getState().cells[slot]?.goTo({ imageId })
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
