/** Puts a series into a cell, whether the user has chosen it in the study list, dropped it or gone to another phase. */
import { bumpOpticalReadToken } from '../../imaging/index.ts'
import { scanSession } from '../source/scan-session.ts'
import { fillSlots, grid } from './grid.ts'
import { runWithVolumeLeaveGate } from './volume-leave-gate.ts'

const cellIn = (slot: number) => grid.getState().cells[slot] ?? null

/** `startSlice` counts from 1. With 0 the series begins at its first slice. */
export function changeSlotSeries(slot: number, seriesUID: string, startSlice = 0): void {
  const before = cellIn(slot)
  const change = () => {
    // A phase takes over the plane of the phase before it. The wanted slice is only seen among the acquired images.
    if (startSlice > 0) cellIn(slot)?.state.setState({ planeChoice: null })
    putSeries(slot, seriesUID, startSlice)
  }
  runWithVolumeLeaveGate(before && before.seriesUID !== seriesUID ? [before] : [], change)
}

/** Like `changeSlotSeries`, but does not ask about measurements that are not saved. */
export function putSeries(slot: number, seriesUID: string, startSlice: number): void {
  const before = cellIn(slot)
  const isShown = before?.seriesUID === seriesUID
  if (scanSession.getState().scanSource === 'cd') {
    // A drive reads one file at a time, so requests for the old series would hold up the new one.
    if (!isShown) bumpOpticalReadToken()
    void vexa.setCdFocus(seriesUID, Math.max(0, startSlice - 1))
  }
  if (isShown) before.tryAgain()
  else fillSlots(grid.getState().cells.map((cell) => cell?.seriesUID ?? null).with(slot, seriesUID), { [slot]: startSlice })
}

/** Shows the series that was chosen in the study list in the active cell. */
export function selectSeries(seriesUID: string): void {
  changeSlotSeries(grid.getState().activeSlot, seriesUID)
}
