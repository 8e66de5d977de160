import { remember } from '#shared/remember.ts'
import type { DicomIndex } from '#shared/studies/study-index.ts'
import type { ListedSeries } from '../../viewer/index.ts'

/** All series of the study list by their UIDs, in the order of the list. */
export const listedSeries = remember((index: DicomIndex): ReadonlyMap<string, ListedSeries> => {
  const rows = index.patients.flatMap((patient) =>
    patient.studies.flatMap((study) => study.series.map((series) => [series.seriesInstanceUID, { patient, study, series }] as const)),
  )
  return new Map(rows)
})

export function findSeries(index: DicomIndex | null, seriesUID: string | null): ListedSeries | undefined {
  return index && seriesUID ? listedSeries(index).get(seriesUID) : undefined
}

/**
 * Two series are of one person if this answers the same for both. Without a patient's ID, studies of several people may be listed as
 * one patient's: their names were removed, or are the same by chance.
 */
export const personOf = (row: ListedSeries | undefined): object | undefined => (row?.patient.patientId?.trim() ? row.patient : row?.study)
