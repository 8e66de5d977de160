import type { ListedSeries, Live } from '../../viewer/index.ts'
import { findSeries } from './find-series.ts'
import { scanSession } from './scan-session.ts'

const isSame = (a: ListedSeries, b: ListedSeries) => a.series === b.series && a.study === b.study && a.patient === b.patient

/**
 * Follows a row of the study list while the scan adds to it. If the row goes, its last state stays. The state is the same
 * object until something in it changes. Answers null if there is no such row.
 */
export function liveSeries(seriesUID: string): Live<ListedSeries> | null {
  const now = () => findSeries(scanSession.getState().index, seriesUID)
  const first = now()
  if (!first) return null
  let known = first
  const getState = () => {
    const found = now()
    if (found && !isSame(found, known)) known = found
    return known
  }
  return {
    getState,
    getInitialState: () => first,
    subscribe(listener) {
      let told = getState()
      return scanSession.subscribe(() => {
        const before = told
        told = getState()
        if (told !== before) listener(told, before)
      })
    },
  }
}
