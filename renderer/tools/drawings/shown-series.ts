/**
 * Drawings stay with the images that they were made on: a cell that shows its series again, after an advanced window,
 * another layout or another phase, has them back. They go when another series takes the series' place in its last cell.
 */
import { parentSeriesUid } from '#shared/studies/series-queries.ts'
import { forgetAllDrawings, forgetSeriesDrawings } from './drawings.ts'

const shownIn = new Map<string, string>()

export function noteSeriesShown(viewportId: string, seriesUID: string): void {
  const before = shownIn.get(viewportId)
  shownIn.set(viewportId, parentSeriesUid(seriesUID))
  if (before !== undefined && ![...shownIn.values()].includes(before)) forgetSeriesDrawings(before)
}

export function noteSourceClosed(): void {
  shownIn.clear()
  forgetAllDrawings()
}
