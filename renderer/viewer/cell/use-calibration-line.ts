import { useEffect } from 'react'
import { useStore } from 'zustand'
import { calibrations, cancelCalibration } from '../../tools/index.ts'
import { pushEscape } from '../../ui/index.ts'
import type { Cell } from './cell.ts'

/**
 * Chooses the tool for lengths while a calibration waits for its line. It ends with the Escape key, or when the user turns to another tool,
 * cell or series. The next length would otherwise be taken for that line.
 */
export function useCalibrationLine(cell: Cell, isActive: boolean): void {
  const { tools, seriesUID } = cell
  const isAwaited = useStore(calibrations, ({ awaited }) => awaited?.seriesUID === seriesUID)
  useEffect(() => {
    if (!isAwaited || !isActive) return undefined
    const before = tools.activeTool.getState()
    tools.select('length')
    const unfollow = tools.activeTool.subscribe(cancelCalibration)
    const forgetEscape = pushEscape(cancelCalibration)
    return () => {
      unfollow()
      forgetEscape()
      // The line may just have been drawn, and then the user is asked for its length.
      if (calibrations.getState().awaited?.seriesUID === seriesUID) cancelCalibration()
      if (tools.activeTool.getState() === 'length') tools.select(before)
    }
  }, [tools, seriesUID, isAwaited, isActive])
}
