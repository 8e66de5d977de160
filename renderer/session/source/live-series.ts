import type { ListedSeries, Live } from '../../viewer/index.ts'
import { findSeries } from './find-series.ts'
import { scanSession } from './scan-session.ts'

const isSame = (a: ListedSeries, b: ListedSeries) => a.series === b.series && a.study === b.study && a.patient === b.patient

/**
 * A row of the study list as the scan has it by now, and as it last was once it is gone. The same object comes back while
 * nothing has changed. Nothing for a row that is not there.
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
