/** Every way in which the user puts a series into a cell goes through here: chosen, dropped or another phase. */
import { bumpOpticalReadToken } from '../../imaging/index.ts'
import { slotRuntime } from '../../viewer/index.ts'
import { scanSession } from '../source/scan-session.ts'
import { runWithVolumeLeaveGate } from './volume-leave-gate.ts'
import { setSlotSeries, viewportHandles, viewportSlots } from './viewport-slots.ts'

export function changeSlotSeries(slot: number, seriesUID: string, startSlice = 0): void {
  const change = () => {
    // Another phase would come in the plane that was chosen for this one, where the slice is not to be seen.
    if (startSlice > 0) slotRuntime(slot).setState({ planeChoice: null })
    putSeries(slot, seriesUID, startSlice)
  }
  if (viewportSlots.getState().series[slot] === seriesUID) change()
  else runWithVolumeLeaveGate([slot], change)
}

/** For who has asked already. */
export function putSeries(slot: number, seriesUID: string, startSlice: number): void {
  const { series } = viewportSlots.getState()
  if (scanSession.getState().scanSource === 'cd') {
    // A disc reads one thing at a time: what the old series still waits for would hold up the new one.
    if (series[slot] !== seriesUID) bumpOpticalReadToken()
    void vexa.setCdFocus(seriesUID, Math.max(0, startSlice - 1))
  }
  if (series[slot] === seriesUID) viewportHandles[slot]?.tryAgain()
  setSlotSeries(series.with(slot, seriesUID), { [slot]: startSlice })
}

/** A row of the study list was chosen: it goes into the active cell. */
export function selectSeries(seriesUID: string): void {
  changeSlotSeries(viewportSlots.getState().activeSlot, seriesUID)
}
