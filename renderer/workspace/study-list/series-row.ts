import type { IndexSeries, IndexStudy } from '#shared/study-index.ts'
import { thumbnailTarget, type ThumbnailTarget } from './series-thumbnails.ts'

export type SeriesRow = { readonly series: IndexSeries; readonly thumbnail: ThumbnailTarget | undefined }

const rowBySeries = new WeakMap<IndexSeries, SeriesRow>()

/** The same object for as long as the series and its picture are the same, so that its row need not render again. */
export function seriesRow(series: IndexSeries, study: IndexStudy): SeriesRow {
  const known = rowBySeries.get(series)
  // Only a phase has its picture from elsewhere.
  if (known && !series.phaseOf) return known
  const thumbnail = thumbnailTarget(series, study)
  if (known && known.thumbnail?.instance === thumbnail?.instance) return known
  const row = { series, thumbnail }
  rowBySeries.set(series, row)
  return row
}
