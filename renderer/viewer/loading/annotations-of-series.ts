/**
 * Measurements stay with the images they were made on: a cell that shows its series again, after an advanced window
 * or another layout, has them back. They go when another series takes the series' place in its last cell.
 */
import { removeAnnotationsOfImages, type ImageId } from '../../imaging/index.ts'

type Shown = { readonly seriesUID: string; readonly imageIds: readonly ImageId[] }

const lastShown = new Map<string, Shown>()

export function noteSeriesShown(viewportId: string, seriesUID: string, imageIds: readonly ImageId[]): void {
  const before = lastShown.get(viewportId)
  lastShown.set(viewportId, { seriesUID, imageIds })
  if (!before || before.seriesUID === seriesUID) return
  const isElsewhere = [...lastShown.values()].some((shown) => shown.seriesUID === before.seriesUID)
  if (!isElsewhere) removeAnnotationsOfImages(before.imageIds)
}
