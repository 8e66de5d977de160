/** Whether all images of a series are known. What is worked out from a part of them would be wrong without a word. */
import type { IndexSeries } from '#shared/studies/study-index.ts'
import { findSeries } from './find-series.ts'
import { isSeriesGrowing, scanSession, type ScanSessionState } from './scan-session.ts'

/** Also when it is not open any more. */
export function isWholeSeries(session: ScanSessionState, seriesUID: string): boolean {
  const series = findSeries(session.index, seriesUID)?.series
  return !series || !isSeriesGrowing(session, series)
}

/** The series once nothing can be added to it, at once if that is so already; nothing if it is no longer open. */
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
