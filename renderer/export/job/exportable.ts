/** Tells which images can be exported at the moment. */
import type { IndexSeries } from '#shared/studies/study-index.ts'
import { activeSeriesUID, findSeries, useGrid, useIsPaused, useScanSession, visibleCells, type LocalText } from '../../session/index.ts'
import type { Cell } from '../../viewer/index.ts'

/** False for documents, videos and other objects that are no images. */
export const showsImages = ({ listed }: Cell): boolean => listed.getState().series.kind === undefined

/** Whether the cell has images of which none can be shown. */
export const isLost = (cell: Cell | null | undefined): boolean => cell?.loader.state.getState().phase === 'error'

export const whyNoPicture = (cell: Cell | null): LocalText => (t) => t(isLost(cell) ? 'viewer:viewport.failedLoad' : 'scan.viewerNotReady')

/** The series of images in the active cell, or undefined while the cells are paused. */
export function useActiveImages(): IndexSeries | undefined {
  const seriesUID = useGrid(activeSeriesUID)
  const series = useScanSession(({ index }) => findSeries(index, seriesUID)?.series)
  return useIsPaused() || series?.kind ? undefined : series
}

/** True if any cell on screen shows images. */
export function useHasImages(): boolean {
  const hasImages = useGrid((grid) => visibleCells(grid).some(showsImages))
  return !useIsPaused() && hasImages
}
