import { useEffect } from 'react'
import { useStore } from 'zustand'
import { calibrations, cancelCalibration } from '../../tools/index.ts'
import type { Cell } from './cell.ts'

/** Chooses the tool for lengths while a calibration waits for its line. If the user chooses another tool, the calibration ends. */
export function useCalibrationLine(cell: Cell, isActive: boolean): void {
  const { tools, seriesUID } = cell
  const isAwaited = useStore(calibrations, ({ awaited }) => awaited?.seriesUID === seriesUID)
  useEffect(() => {
    if (!isAwaited || !isActive) return undefined
    const before = tools.activeTool.getState()
    tools.select('length')
    const unfollow = tools.activeTool.subscribe(cancelCalibration)
    return () => {
      unfollow()
      if (tools.activeTool.getState() === 'length') tools.select(before)
    }
  }, [tools, isAwaited, isActive])
}
