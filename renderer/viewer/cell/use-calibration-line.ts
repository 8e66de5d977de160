import { useEffect } from 'react'
import { useStore } from 'zustand'
import { parentSeriesUid } from '#shared/studies/series-queries.ts'
import { calibrations, cancelCalibration } from '../../tools/index.ts'
import type { Cell } from './cell.ts'

/** Chooses the tool for lengths while a calibration waits for its line. If the user chooses another tool, the calibration ends. */
export function useCalibrationLine({ tools, seriesUID }: Cell, isActive: boolean): void {
  const isAwaited = useStore(calibrations, ({ awaited }) => awaited === parentSeriesUid(seriesUID))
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
