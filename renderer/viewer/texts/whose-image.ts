/** Says to whom and to which day an image belongs, in cells that would otherwise look alike. */
import { formatDicomDate, formatDicomTime } from '#shared/dicom/date-text.ts'
import { canBeSameName, formatPersonName, withoutTitles } from '#shared/dicom/person-name.ts'
import { isUltrasound } from '#shared/images/modality.ts'
import { remember } from '#shared/remember.ts'
import type { DicomIndex, IndexPatient, IndexSeries, IndexStudy } from '#shared/studies/study-index.ts'
import { plain } from '#shared/studies/study-key.ts'
import { whenTaken, type ListedSeries } from '../state/listed-series.ts'

type WhoseImage = { readonly isOtherPatient: boolean; readonly date?: string | undefined; readonly name?: string | undefined }

/** The date of a study, or of one of its series, and the time where that tells it from another study of the day. */
export function studyDateAmong({ studies }: IndexPatient, study: IndexStudy, series?: IndexSeries): string | undefined {
  const { studyDate, studyTime } = series ? whenTaken(study, series) : study
  const date = formatDicomDate(studyDate)
  const time = formatDicomTime(studyTime, 'minute')
  const others = studies.filter((other) => other.studyInstanceUID !== study.studyInstanceUID && other.studyDate === studyDate)
  const isToldByTime = others.some(({ studyTime }) => formatDicomTime(studyTime, 'minute') !== time)
  return isToldByTime ? [date, time].filter(Boolean).join(' ') || undefined : date
}

/** Whether there are images of several studies or days, which cells could mix up. */
export const hasSeveralDates = remember(({ patients }: DicomIndex): boolean => {
  const [study, ...others] = patients.flatMap(({ studies }) => studies)
  return others.length > 0 || new Set(study?.series.map((series) => whenTaken(study, series).studyDate)).size > 1
})

/** Programs that remove names write one word for everybody, such as "Anonymized". A family name alone is that of many. */
const isNameOfSomebody = (name?: string) => /\p{L}[\s^,]+\p{L}/u.test(withoutTitles(name)) && !/\banon/i.test(name ?? '')

/** Each hospital has its own ID for a person, and names are written in many ways and change. So two of the three details are enough. */
function isOnePerson(one: ListedSeries, other: ListedSeries): boolean {
  const [id, otherId] = [one, other].map(({ patient }) => plain(patient.patientId))
  const [birthDate, otherBirthDate] = [one, other].map(({ study }) => study.patientBirthDate)
  const [name, otherName] = [one, other].map(({ patient }) => patient.patientName)
  const agreeing = [id && id === otherId, birthDate && birthDate === otherBirthDate, isNameOfSomebody(name) && canBeSameName(name, otherName)]
  return one.patient.patientKey === other.patient.patientKey || agreeing.filter(Boolean).length > 1
}

/**
 * `active` is what the active cell shows. Where the user wants the patient's name, images bear it themselves. Reports and
 * ultrasound, on which the machine has written, say it here. A date is told where there are several.
 */
export function whoseImage(shown: ListedSeries, active: ListedSeries, areDatesMixed: boolean, showsPatient: boolean): WhoseImage {
  const { patient, study, series } = shown
  return {
    isOtherPatient: !isOnePerson(shown, active),
    date: showsPatient || areDatesMixed ? studyDateAmong(patient, study, series) : undefined,
    name: showsPatient && (series.kind || isUltrasound(series.modality)) ? formatPersonName(patient.patientName) || patient.patientId : undefined,
  }
}
