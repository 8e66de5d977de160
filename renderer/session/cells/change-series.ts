/** Every way in which the user puts a series into a cell goes through here: chosen, dropped or another phase. */
import { bumpOpticalReadToken } from '../../imaging/index.ts'
import { scanSession } from '../source/scan-session.ts'
import { fillSlots, grid } from './grid.ts'
import { runWithVolumeLeaveGate } from './volume-leave-gate.ts'

const cellIn = (slot: number) => grid.getState().cells[slot] ?? null

export function changeSlotSeries(slot: number, seriesUID: string, startSlice = 0): void {
  const before = cellIn(slot)
  const change = () => {
    // Another phase would come in the plane that was chosen for this one, where the slice is not to be seen.
    if (startSlice > 0) cellIn(slot)?.state.setState({ planeChoice: null })
    putSeries(slot, seriesUID, startSlice)
  }
  runWithVolumeLeaveGate(before && before.seriesUID !== seriesUID ? [before] : [], change)
}

/** For who has asked already. */
export function putSeries(slot: number, seriesUID: string, startSlice: number): void {
  const before = cellIn(slot)
  const isShown = before?.seriesUID === seriesUID
  if (scanSession.getState().scanSource === 'cd') {
    // A disc reads one thing at a time: what the old series still waits for would hold up the new one.
    if (!isShown) bumpOpticalReadToken()
    void vexa.setCdFocus(seriesUID, Math.max(0, startSlice - 1))
  }
  if (isShown) before.tryAgain()
  else fillSlots(grid.getState().cells.map((cell) => cell?.seriesUID ?? null).with(slot, seriesUID), { [slot]: startSlice })
}

/** A row of the study list was chosen: it goes into the active cell. */
export function selectSeries(seriesUID: string): void {
  changeSlotSeries(grid.getState().activeSlot, seriesUID)
}
