/** Says to whom and to which day an image belongs, in cells that would otherwise look alike. */
import { formatDicomDate, formatDicomTime } from '#shared/dicom/date-text.ts'
import { canBeSameName, formatPersonName } from '#shared/dicom/person-name.ts'
import type { DicomIndex, IndexPatient, IndexSeries, IndexStudy } from '#shared/studies/study-index.ts'
import type { ListedSeries } from '../state/listed-series.ts'

type WhoseImage = { readonly isOtherPatient: boolean; readonly date?: string | undefined; readonly name?: string | undefined }

/** The date of a study, or of one of its series, and the time where the patient has several studies of one day. */
export function studyDateAmong({ studies }: IndexPatient, study: IndexStudy, series?: IndexSeries): string | undefined {
  const { studyDate = study.studyDate, studyTime = study.studyTime } = series?.instances[0] ?? {}
  const date = formatDicomDate(studyDate)
  const isAlone = studies.every((other) => other.studyInstanceUID === study.studyInstanceUID || other.studyDate !== studyDate)
  return isAlone ? date : [date, formatDicomTime(studyTime, 'minute')].filter(Boolean).join(' ') || undefined
}

const isStatedAlike = (one = '', other = '') => one.trim() !== '' && one.trim() === other.trim()

/** Each hospital has its own ID for a person, and names are written in many ways and change. So two of the three details are enough. */
function isOnePerson(one: ListedSeries, other: ListedSeries): boolean {
  const agreeing = [
    isStatedAlike(one.patient.patientId, other.patient.patientId),
    isStatedAlike(one.study.patientBirthDate, other.study.patientBirthDate),
    canBeSameName(one.patient.patientName, other.patient.patientName),
  ]
  return one.patient.patientKey === other.patient.patientKey || agreeing.filter(Boolean).length > 1
}

/** `active` is what the active cell shows. Where the user wants the patient's name, images bear it themselves, and all else says it here. */
export function whoseImage(shown: ListedSeries, active: ListedSeries, index: DicomIndex | null, showsPatient: boolean): WhoseImage {
  const { patient, study, series } = shown
  const date = studyDateAmong(patient, study, series)
  const isOnlyStudy = index?.patients.flatMap(({ studies }) => studies).length === 1
  const isOnlyDate = isOnlyStudy && study.series.every((other) => studyDateAmong(patient, study, other) === date)
  return {
    isOtherPatient: !isOnePerson(shown, active),
    date: showsPatient || !isOnlyDate ? date : undefined,
    name: showsPatient && series.kind ? formatPersonName(patient.patientName) || patient.patientId : undefined,
  }
}
