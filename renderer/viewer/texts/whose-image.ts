/** Says to whom and to which day an image belongs, in cells that would otherwise look alike. */
import { formatDicomDate, formatDicomTime } from '#shared/dicom/date-text.ts'
import { formatPersonName } from '#shared/dicom/person-name.ts'
import type { IndexPatient, IndexStudy } from '#shared/studies/study-index.ts'
import type { ListedSeries } from '../state/listed-series.ts'

type WhoseImage = { readonly isOtherPatient: boolean; readonly date?: string | undefined; readonly name?: string | undefined }

/** The date of a study, and the time where the patient has several of one day. */
export function studyDateAmong({ studies }: IndexPatient, study: IndexStudy): string | undefined {
  const date = formatDicomDate(study.studyDate)
  const isAlone = studies.every((other) => other.studyInstanceUID === study.studyInstanceUID || other.studyDate !== study.studyDate)
  return isAlone ? date : [date, formatDicomTime(study.studyTime, 'minute')].filter(Boolean).join(' ') || undefined
}

/** `active` is what the active cell shows. Where the user wants the patient's name, images bear it themselves, and all else says it here. */
export function whoseImage({ patient, study, series }: ListedSeries, active: ListedSeries, showsPatient: boolean): WhoseImage {
  const date = showsPatient || patient.studies.length > 1 ? studyDateAmong(patient, study) : undefined
  if (!showsPatient) return { isOtherPatient: patient.patientKey !== active.patient.patientKey, date }
  return { isOtherPatient: false, date, name: series.kind && (formatPersonName(patient.patientName) || patient.patientId) }
}
