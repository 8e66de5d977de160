/** The study list as the rows that it shows, one below the other. */
import type { DicomIndex, IndexPatient, IndexSeries, IndexStudy } from '#shared/study-index.ts'
import { thumbnailTarget, type ThumbnailTarget } from './series-thumbnails.ts'

export type SeriesRow = {
  readonly kind: 'series'
  readonly key: string
  readonly series: IndexSeries
  readonly thumbnail: ThumbnailTarget | undefined
}

export type StudyListRow =
  | { readonly kind: 'patient'; readonly key: string; readonly patient: IndexPatient }
  | { readonly kind: 'study'; readonly key: string; readonly study: IndexStudy }
  | SeriesRow

const rowsByPatient = new WeakMap<IndexPatient, readonly StudyListRow[]>()
const rowBySeries = new WeakMap<IndexSeries, SeriesRow>()

/** The same object for as long as the series and its picture are the same, so that its row need not render again. */
function seriesRow(series: IndexSeries, study: IndexStudy): SeriesRow {
  const known = rowBySeries.get(series)
  // Only a phase has its picture from elsewhere.
  if (known && !series.phaseOf) return known
  const thumbnail = thumbnailTarget(series, study)
  if (known && known.thumbnail?.instance === thumbnail?.instance) return known
  const row: SeriesRow = { kind: 'series', key: series.seriesInstanceUID, series, thumbnail }
  rowBySeries.set(series, row)
  return row
}

function patientRows(patient: IndexPatient): readonly StudyListRow[] {
  let rows = rowsByPatient.get(patient)
  if (!rows) {
    const studies = patient.studies.flatMap((study): StudyListRow[] => [
      { kind: 'study', key: `${patient.patientKey} ${study.studyInstanceUID}`, study },
      ...study.series.map((series) => seriesRow(series, study)),
    ])
    rows = [{ kind: 'patient', key: patient.patientKey, patient }, ...studies]
    rowsByPatient.set(patient, rows)
  }
  return rows
}

export function studyListRows(index: DicomIndex): readonly StudyListRow[] {
  return index.patients.flatMap(patientRows)
}
