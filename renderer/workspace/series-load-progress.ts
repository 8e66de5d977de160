/** How many files of each series have been read, by the host ahead of need and by the cells. */
import { useStore } from 'zustand'
import { createStore } from 'zustand/vanilla'
import type { SeriesLoadProgress } from '#shared/series-queries.ts'

/** By series UID; `seriesLoadProgressFor` of shared/series-queries.ts finds the entry of a row. */
export type SeriesLoadProgressMap = ReadonlyMap<string, SeriesLoadProgress>

export const seriesLoadProgress = createStore<{ readonly bySeries: SeriesLoadProgressMap }>(() => ({ bySeries: new Map() }))

export function useSeriesLoadProgress(): SeriesLoadProgressMap {
  return useStore(seriesLoadProgress, ({ bySeries }) => bySeries)
}

/** What a cell tells of its series; null once it has stopped loading. */
export function noteCellProgress(seriesUID: string, progress: SeriesLoadProgress | null): void {
  const { bySeries } = seriesLoadProgress.getState()
  const known = bySeries.get(seriesUID)
  if (!progress || (known && known.loaded >= known.total) || (known?.loaded === progress.loaded && known.total === progress.total)) return
  seriesLoadProgress.setState({ bySeries: new Map(bySeries).set(seriesUID, progress) })
}

export function clearSeriesLoadProgress(): void {
  seriesLoadProgress.setState({ bySeries: new Map() })
}
