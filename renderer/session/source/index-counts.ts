import { getSeriesFrameCount } from '#shared/studies/series-queries.ts'
import type { DicomIndex } from '#shared/studies/study-index.ts'

type IndexCounts = { readonly patients: number; readonly studies: number; readonly series: number; readonly frames: number }

/** Counts what is in the open source, for the status bar. */
export function countIndex(index: DicomIndex): IndexCounts {
  const studies = index.patients.flatMap((patient) => patient.studies)
  // Each row of the study list counts, so that the number is the same as that beside the studies.
  const series = studies.flatMap((study) => study.series)
  const frames = series.reduce((sum, one) => sum + getSeriesFrameCount(one), 0)
  return { patients: index.patients.length, studies: studies.length, series: series.length, frames }
}
