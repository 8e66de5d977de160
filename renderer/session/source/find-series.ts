import { remember } from '#shared/remember.ts'
import type { DicomIndex, IndexPatient, IndexSeries, IndexStudy } from '#shared/studies/study-index.ts'

export type SeriesPlace = { readonly patient: IndexPatient; readonly study: IndexStudy; readonly series: IndexSeries }

/** All series rows by their UIDs, in the order of the study list. */
export const seriesPlaces = remember((index: DicomIndex): ReadonlyMap<string, SeriesPlace> => {
  const rows = index.patients.flatMap((patient) =>
    patient.studies.flatMap((study) => study.series.map((series) => [series.seriesInstanceUID, { patient, study, series }] as const)),
  )
  return new Map(rows)
})

export function findSeries(index: DicomIndex | null, seriesUID: string | null): SeriesPlace | undefined {
  return index && seriesUID ? seriesPlaces(index).get(seriesUID) : undefined
}
