import { getSeriesFrameCount, phaseSiblingsInStudy } from '#shared/studies/series-queries.ts'
import { reportUsage } from '../../analytics/index.ts'
import { slotRuntime } from '../../viewer/index.ts'
import { putSeries } from './change-series.ts'
import { findSeries } from '../source/find-series.ts'
import { scanSession } from '../source/scan-session.ts'
import { runWithVolumeLeaveGate } from './volume-leave-gate.ts'
import { setActiveSlot, viewportSlots } from './viewport-slots.ts'

/** Shows another phase (1-based) of the slot's series at the same slice, or its last where it has fewer. */
export function assignPhaseToSlot(slot: number, phaseIndex: number): void {
  const { index } = scanSession.getState()
  const shown = findSeries(index, viewportSlots.getState().series[slot] ?? null)
  if (!shown) return
  const siblings = phaseSiblingsInStudy(shown.study.series, shown.series.seriesInstanceUID)
  const target = findSeries(index, siblings.find((phase) => phase.phaseIndex === phaseIndex)?.seriesInstanceUID ?? null)
  if (!target || target.series === shown.series) return
  runWithVolumeLeaveGate([slot], () => {
    const slice = Math.min(slotRuntime(slot).getState().sliceIndex, getSeriesFrameCount(target.series))
    setActiveSlot(slot)
    putSeries(slot, target.series.seriesInstanceUID, slice)
    reportUsage({ type: 'featureUsed', feature: 'phase' })
    reportUsage({ type: 'featureResult', feature: 'phases', result: 'ok' })
  })
}
