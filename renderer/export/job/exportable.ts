/** What there is to export right now. */
import type { DicomIndex, IndexSeries } from '#shared/studies/study-index.ts'
import { activeSeriesUID, findSeries, useIsPaused, useScanSession, useViewportSlots, visibleSlotCount } from '../../session/index.ts'

/** Nothing for documents, films and the like. */
export function imagesOf(index: DicomIndex | null, seriesUID: string | null): IndexSeries | undefined {
  const series = findSeries(index, seriesUID)?.series
  return series?.kind ? undefined : series
}

/** Of the active cell, unless the cells rest. */
export function useActiveImages(): IndexSeries | undefined {
  const seriesUID = useViewportSlots(activeSeriesUID)
  const series = useScanSession(({ index }) => imagesOf(index, seriesUID))
  return useIsPaused() ? undefined : series
}

/** In any cell that is on screen. */
export function useHasImages(): boolean {
  const layout = useViewportSlots(({ layoutPreset }) => layoutPreset)
  const shown = useViewportSlots(({ series }) => series).slice(0, visibleSlotCount(layout))
  const hasImages = useScanSession(({ index }) => shown.some((seriesUID) => imagesOf(index, seriesUID)))
  return !useIsPaused() && hasImages
}
