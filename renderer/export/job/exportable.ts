/** What there is to export right now. */
import type { IndexSeries } from '#shared/studies/study-index.ts'
import { activeSeriesUID, findSeries, useGrid, useIsPaused, useScanSession, visibleCells } from '../../session/index.ts'
import type { Cell } from '../../viewer/index.ts'

/** Not so for documents, films and the like. */
export const showsImages = ({ listed }: Cell): boolean => listed.getState().series.kind === undefined

/** Of the active cell, unless the cells rest. */
export function useActiveImages(): IndexSeries | undefined {
  const seriesUID = useGrid(activeSeriesUID)
  const series = useScanSession(({ index }) => findSeries(index, seriesUID)?.series)
  return useIsPaused() || series?.kind ? undefined : series
}

/** In any cell that is on screen. */
export function useHasImages(): boolean {
  const hasImages = useGrid((grid) => visibleCells(grid).some(showsImages))
  return !useIsPaused() && hasImages
}
