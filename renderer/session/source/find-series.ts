import type { DicomIndex, IndexPatient, IndexSeries, IndexStudy } from '#shared/study-index.ts'

export type SeriesPlace = { readonly patient: IndexPatient; readonly study: IndexStudy; readonly series: IndexSeries }

const placesByIndex = new WeakMap<DicomIndex, ReadonlyMap<string, SeriesPlace>>()

/** All series rows by their UIDs, in the order of the study list. */
export function seriesPlaces(index: DicomIndex): ReadonlyMap<string, SeriesPlace> {
  let places = placesByIndex.get(index)
  if (!places) {
    const rows = index.patients.flatMap((patient) =>
      patient.studies.flatMap((study) =>
        study.series.map((series) => [series.seriesInstanceUID, { patient, study, series }] as const),
      ),
    )
    places = new Map(rows)
    placesByIndex.set(index, places)
  }
  return places
}

export function findSeries(index: DicomIndex | null, seriesUID: string | null): SeriesPlace | undefined {
  return index && seriesUID ? seriesPlaces(index).get(seriesUID) : undefined
}
