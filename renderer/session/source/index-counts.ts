import { getSeriesFrameCount } from '#shared/studies/series-queries.ts'
import type { DicomIndex } from '#shared/studies/study-index.ts'

type IndexCounts = { readonly patients: number; readonly studies: number; readonly series: number; readonly frames: number }

/** What the status bar says of the open source. */
export function countIndex(index: DicomIndex): IndexCounts {
  const studies = index.patients.flatMap((patient) => patient.studies)
  // Every row of the list, as its studies count them.
  const series = studies.flatMap((study) => study.series)
  const frames = series.reduce((sum, one) => sum + getSeriesFrameCount(one), 0)
  return { patients: index.patients.length, studies: studies.length, series: series.length, frames }
}
