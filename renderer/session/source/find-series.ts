import { remember } from '#shared/remember.ts'
import type { DicomIndex, IndexPatient, IndexSeries, IndexStudy } from '#shared/studies/study-index.ts'

/** A series with the patient and the study under which the study list shows it. */
export type ListedSeries = { readonly patient: IndexPatient; readonly study: IndexStudy; readonly series: IndexSeries }

/** All series rows by their UIDs, in the order of the study list. */
export const listedSeries = remember((index: DicomIndex): ReadonlyMap<string, ListedSeries> => {
  const rows = index.patients.flatMap((patient) =>
    patient.studies.flatMap((study) => study.series.map((series) => [series.seriesInstanceUID, { patient, study, series }] as const)),
  )
  return new Map(rows)
})

export function findSeries(index: DicomIndex | null, seriesUID: string | null): ListedSeries | undefined {
  return index && seriesUID ? listedSeries(index).get(seriesUID) : undefined
}
