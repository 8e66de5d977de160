import { progressUidFor } from '#shared/studies/series-queries.ts'
import type { DicomIndex, IndexPatient, IndexSeries, IndexStudy } from '#shared/studies/study-index.ts'
import { inShownOrder } from '../panels/use-held-order.ts'

const keyOfPatient = ({ patientKey }: IndexPatient) => patientKey
const keyOfStudy = ({ studyInstanceUID }: IndexStudy) => studyInstanceUID

/** The index as it is now, with all that is shown in its order. New series follow behind the others of their study, and so on. */
export function heldIndex(shown: DicomIndex, now: DicomIndex): DicomIndex {
  const patients = new Map(shown.patients.map((patient) => [keyOfPatient(patient), patient.studies]))
  return {
    patients: inShownOrder(shown.patients, now.patients, keyOfPatient).map((patient) => {
      const before = patients.get(keyOfPatient(patient)) ?? []
      return { ...patient, studies: inShownOrder(before, patient.studies, keyOfStudy).map((study) => withHeldSeries(before, study)) }
    }),
  }
}

function withHeldSeries(before: readonly IndexStudy[], study: IndexStudy): IndexStudy {
  const shown: readonly IndexSeries[] = before.find((each) => keyOfStudy(each) === keyOfStudy(study))?.series ?? []
  // The phases into which a series has been split take its place.
  return { ...study, series: inShownOrder(shown, study.series, progressUidFor) }
}
