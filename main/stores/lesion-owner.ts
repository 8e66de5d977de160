/**
 * Whose lesions a page asks for. Careless programs give several patients' studies one UID, and so one file, from which each page
 * gets only those of its own patient.
 */
import { createHash } from 'node:crypto'
import type { VolumeResultRecord } from '#shared/lesions/volume-records.ts'
import { canBeSamePatient, readStudyKey } from '#shared/studies/study-key.ts'
import { parseUid } from './volume-result.ts'

export type LesionOwner = {
  readonly studyUID: string
  /** Marks of the patient. Absent where the page does not know him. */
  readonly patient?: string
}

export function parseOwner(studyKey: unknown): LesionOwner | undefined {
  const { studyUID: stated, ...patient } = readStudyKey(typeof studyKey === 'string' ? studyKey : '')
  const studyUID = parseUid(stated)
  return studyUID === undefined ? undefined : { studyUID, ...patient }
}

/** The file's name is a hash, because a study's UID could identify the patient. */
export const fileNameOf = ({ studyUID }: LesionOwner): string => `${createHash('sha256').update(studyUID).digest('hex')}.json`

type Split = { readonly own: readonly VolumeResultRecord[]; readonly others: readonly VolumeResultRecord[] }

/** Separates the owner's lesions from those that are surely another patient's. */
export function splitByOwner({ patient }: LesionOwner, records: readonly VolumeResultRecord[]): Split {
  const isOwn = (record: VolumeResultRecord) => canBeSamePatient(record.patient, patient)
  return { own: records.filter(isOwn), others: records.filter((record) => !isOwn(record)) }
}

export const withOwner = ({ patient }: LesionOwner, record: VolumeResultRecord): VolumeResultRecord => (patient ? { ...record, patient } : record)
