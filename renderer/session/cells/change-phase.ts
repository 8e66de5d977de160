import { phaseSiblingsInStudy } from '#shared/studies/series-queries.ts'
import { reportUsage } from '../../analytics/index.ts'
import { leaveCells } from '../../leaving/index.ts'
import type { Cell } from '../../viewer/index.ts'
import { findSeries } from '../source/find-series.ts'
import { scanSession } from '../source/scan-session.ts'
import { putSeries } from './change-series.ts'
import { setActiveSlot } from './grid.ts'

/** Shows another phase of the cell's series at the same place, or at the nearest that it has. Phases count from 1. */
export function showPhase(cell: Cell, phaseIndex: number): void {
  const { slot, seriesUID, listed } = cell
  const siblings = phaseSiblingsInStudy(listed.getState().study.series, seriesUID)
  const target = siblings.find((phase) => phase.phaseIndex === phaseIndex)?.seriesInstanceUID ?? null
  const found = findSeries(scanSession.getState().index, target)
  if (!found || target === seriesUID) return
  leaveCells([cell], () => {
    setActiveSlot(slot)
    putSeries(slot, found.series.seriesInstanceUID)
    reportUsage({ type: 'featureUsed', feature: 'phase' })
    reportUsage({ type: 'featureResult', feature: 'phases', result: 'ok' })
  })
}
