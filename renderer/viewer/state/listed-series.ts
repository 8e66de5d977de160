import { remember } from '#shared/remember.ts'
import { phaseSiblingsInStudy } from '#shared/studies/series-queries.ts'
import type { IndexPatient, IndexSeries, IndexStudy } from '#shared/studies/study-index.ts'

/** A row of the study list, with the study and the patient that it belongs to. */
export type ListedSeries = { readonly patient: IndexPatient; readonly study: IndexStudy; readonly series: IndexSeries }

export type Phase = {
  /** Phases count from 1. */
  readonly phaseIndex: number
  readonly phaseCount: number
  /** How many of the phases were found in the study. */
  readonly availableCount: number
}

/** Answers undefined for a series without phases. The answer is remembered, so that components see no change in it. */
export const phaseOf = remember(({ study, series }: ListedSeries): Phase | undefined => {
  const siblings = phaseSiblingsInStudy(study.series, series.seriesInstanceUID)
  const own = siblings.find(({ seriesInstanceUID }) => seriesInstanceUID === series.seriesInstanceUID)
  return own && { phaseIndex: own.phaseIndex, phaseCount: own.phaseCount, availableCount: siblings.length }
})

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
  /** Tells images apart that show the same place at several times. */
  readonly phase?: Phase
}

/** When the images of a series were taken. One study may hold those of several days, as of a tracer on the second and the seventh. */
export function whenTaken({ studyDate, studyTime }: IndexStudy, { instances: [image] }: IndexSeries): Pick<PatientTexts, 'studyDate' | 'studyTime'> {
  if (image?.acquisitionDate) return { studyDate: image.acquisitionDate, studyTime: image.acquisitionTime }
  return image?.studyDate ? image : { studyDate, studyTime }
}

export const patientTextsOf = remember((listed: ListedSeries): PatientTexts => {
  const { patient, study, series } = listed
  const { patientName, patientId } = patient
  const { studyDescription } = study
  const { seriesNumber, seriesDescription, modality, instances } = series
  const { studyDate, studyTime } = whenTaken(study, series)
  const { patientBirthDate, patientSex, accessionNumber, institutionName } = instances[0] ?? {}
  return {
    patientName, patientId, patientBirthDate, patientSex, studyDate, studyTime, studyDescription, accessionNumber, institutionName,
    seriesNumber, seriesDescription, modality, phase: phaseOf(listed),
  }
})
