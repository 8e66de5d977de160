/** Puts a series into a cell, whether the user has chosen it in the study list, dropped it or gone to another phase. */
import { bumpOpticalReadToken, type ImageId } from '../../imaging/index.ts'
import { leaveCells } from '../../leaving/index.ts'
import { idsOf, stackFramesOf, visibleSlotCount, type Cell } from '../../viewer/index.ts'
import { findSeries, personOf } from '../source/find-series.ts'
import { scanSession } from '../source/scan-session.ts'
import { fillSlots, grid } from './grid.ts'

const cellIn = (slot: number) => grid.getState().cells[slot] ?? null

/** The series begins with the named image, or else with its first. `then` is called with the new cell, unless the user keeps the old. */
export function changeSlotSeries(slot: number, seriesUID: string, imageId?: ImageId, then?: (cell: Cell) => void): void {
  const before = cellIn(slot)
  const change = () => {
    // A phase takes over the plane of the phase before it. The wanted image is only seen among the acquired ones.
    if (imageId) cellIn(slot)?.state.setState({ planeChoice: null })
    putSeries(slot, seriesUID, imageId)
    const cell = cellIn(slot)
    if (cell) then?.(cell)
  }
  leaveCells(before && before.seriesUID !== seriesUID ? [before] : [], change)
}

/**
 * A larger layout shows the hidden cells again. Those of other patients are emptied, or they would come back beside this series, and
 * the images seldom say whose they are.
 */
function slotsWith(slot: number, seriesUID: string): readonly (string | null)[] {
  const { cells, layoutPreset } = grid.getState()
  const personIn = (uid: string | null) => personOf(findSeries(scanSession.getState().index, uid))
  const visible = visibleSlotCount(layoutPreset)
  const series = cells.map((cell) => cell?.seriesUID ?? null).with(slot, seriesUID)
  return series.map((uid, at) => (at >= visible && personIn(uid) !== personIn(seriesUID) ? null : uid))
}

/** Like `changeSlotSeries`, but does not ask about measurements that are not saved. */
export function putSeries(slot: number, seriesUID: string, imageId?: ImageId): void {
  const before = cellIn(slot)
  const isShown = before?.seriesUID === seriesUID
  if (scanSession.getState().scanSource === 'cd') {
    // A drive reads one file at a time, so requests for the old series would hold up the new one.
    if (!isShown) bumpOpticalReadToken()
    const images = idsOf(stackFramesOf(findSeries(scanSession.getState().index, seriesUID)?.series.instances ?? []))
    void vexa.setCdFocus(seriesUID, Math.max(0, images.indexOf(imageId ?? '')))
  }
  if (isShown) before.tryAgain()
  fillSlots(slotsWith(slot, seriesUID), { [slot]: { imageId } })
}

/** Shows the series that was chosen in the study list in the active cell. */
export function selectSeries(seriesUID: string): void {
  changeSlotSeries(grid.getState().activeSlot, seriesUID)
}
