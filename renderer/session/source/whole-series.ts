/** Tells whether the scan has found all images of a series. A result from only some of them would be wrong unnoticed. */
import type { IndexSeries } from '#shared/studies/study-index.ts'
import { findSeries } from './find-series.ts'
import { scanSession } from './scan-session.ts'
import { isSeriesGrowing, type ScanSessionState } from './scan-state.ts'

/** True also for a series that is no longer open. */
export function isWholeSeries(session: ScanSessionState, seriesUID: string): boolean {
  const series = findSeries(session.index, seriesUID)?.series
  return !series || !isSeriesGrowing(session, series)
}

/** Waits until all images of the series are known, and answers it. Answers undefined if it is no longer open by then. */
export function wholeSeries(seriesUID: string): Promise<IndexSeries | undefined> {
  const read = () => findSeries(scanSession.getState().index, seriesUID)?.series
  if (isWholeSeries(scanSession.getState(), seriesUID)) return Promise.resolve(read())
  return new Promise((resolve) => {
    const stop = scanSession.subscribe((session) => {
      if (!isWholeSeries(session, seriesUID)) return
      stop()
      resolve(read())
    })
  })
}
