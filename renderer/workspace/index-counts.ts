import { countParentImageSeries, getSeriesFrameCount } from '#shared/series-queries.ts'
import type { DicomIndex, IndexSeries } from '#shared/study-index.ts'
import { seriesPlaces } from './find-series.ts'

export type IndexCounts = { readonly patients: number; readonly studies: number; readonly series: number; readonly frames: number }

const framesBySeries = new WeakMap<IndexSeries, number>()

/** Counted once for each series record, because a scan brings a new index several times a second. */
export function framesOf(series: IndexSeries): number {
  const frames = framesBySeries.get(series) ?? getSeriesFrameCount(series)
  framesBySeries.set(series, frames)
  return frames
}

/** What the status bar says of the open source. */
export function countIndex(index: DicomIndex): IndexCounts {
  let frames = 0
  for (const { series } of seriesPlaces(index).values()) frames += framesOf(series)
  const studies = index.patients.reduce((sum, patient) => sum + patient.studies.length, 0)
  return { patients: index.patients.length, studies, series: countParentImageSeries(index), frames }
}
