import { remember } from '#shared/remember.ts'
import type { IndexPatient, IndexSeries, IndexStudy } from '#shared/studies/study-index.ts'

/** A row of the study list, with the study and the patient that it belongs to. */
export type ListedSeries = { readonly patient: IndexPatient; readonly study: IndexStudy; readonly series: IndexSeries }

export type PatientTexts = {
  readonly patientName?: string
  readonly patientId?: string
  readonly patientBirthDate?: string
  readonly patientSex?: string
  readonly studyDate?: string
  readonly studyTime?: string
  readonly studyDescription?: string
  readonly accessionNumber?: string
  readonly institutionName?: string
  readonly seriesNumber?: number
  readonly seriesDescription?: string
  readonly modality?: string
}

export const patientTextsOf = remember(({ patient, study, series }: ListedSeries): PatientTexts => {
  const { patientName, patientId } = patient
  const { studyDate, studyDescription } = study
  const { seriesNumber, seriesDescription, modality, instances } = series
  const { patientBirthDate, patientSex, studyTime, accessionNumber, institutionName } = instances[0] ?? {}
  return {
    patientName, patientId, patientBirthDate, patientSex, studyDate, studyTime, studyDescription, accessionNumber, institutionName,
    seriesNumber, seriesDescription, modality,
  }
})
