import { cellLesions } from '../lesions/cell-lesions.ts'
import { withOwnColors } from '../lesions/lesion-list.ts'
import { savedOf } from '../results/study-results.ts'

/** Saved lesions of the series may be shown beside those of the cell: on the image, only their colours tell them apart. */
export const giveOwnColors = (viewportId: string): void =>
  cellLesions(viewportId).setState((cell) => {
    const saved = savedOf(cell.series).filter(({ seriesInstanceUID }) => seriesInstanceUID === cell.series?.seriesInstanceUID)
    return withOwnColors(cell, saved.map(({ color }) => color))
  })
