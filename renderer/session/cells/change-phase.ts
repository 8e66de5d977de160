import { phaseSiblingsInStudy } from '#shared/studies/series-queries.ts'
import { reportUsage } from '../../analytics/index.ts'
import { leaveCells } from '../../leaving/index.ts'
import { imageAtPlaceOf, stackFramesOf, type Cell } from '../../viewer/index.ts'
import { findSeries } from '../source/find-series.ts'
import { scanSession } from '../source/scan-session.ts'
import { movesOf } from './cell-moves.ts'
import { putSeries } from './change-series.ts'
import { setActiveSlot } from './grid.ts'

/** Shows another phase of the cell's series at the same place, or at the nearest that it has. Phases count from 1. */
export function showPhase(cell: Cell, phaseIndex: number): void {
  const { slot, seriesUID, listed, state } = cell
  const siblings = phaseSiblingsInStudy(listed.getState().study.series, seriesUID)
  const target = siblings.find((phase) => phase.phaseIndex === phaseIndex)?.seriesInstanceUID ?? null
  const found = findSeries(scanSession.getState().index, target)
  if (!found || target === seriesUID) return
  leaveCells([cell], () => {
    // If this phase cannot be shown, the cell has no slice number, but it still knows which image it was to show.
    const { imageId } = state.getState()
    const shown = stackFramesOf(listed.getState().series.instances).find((frame) => frame.imageId === imageId)
    setActiveSlot(slot)
    const next = putSeries(slot, found.series.seriesInstanceUID, shown && imageAtPlaceOf(stackFramesOf(found.series.instances), shown))
    // What the user has matched with one phase is matched with all of them.
    if (next && shown) movesOf(next).scroll = movesOf(cell).scroll
    reportUsage({ type: 'featureUsed', feature: 'phase' })
    reportUsage({ type: 'featureResult', feature: 'phases', result: 'ok' })
  })
}
