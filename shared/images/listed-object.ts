/**
 * Identifies the object that the study list shows for a file. The path alone is not enough: another stick, disc or share
 * may be there by now, with files of the same names. So whoever reads a file names its object, and gets no other.
 */
import type { InstanceRecord } from './instance-record.ts'
import { uidInFile } from './own-uids.ts'

const UIDS = ['sopInstanceUID', 'seriesInstanceUID'] as const
/** What says whose an object is. */
export const PATIENT_DETAILS = ['patientId', 'patientName', 'patientBirthDate'] as const
/** Some programs that remove the patient's name give many images one UID, or none. The other values then tell them apart. */
const DETAILS = [...UIDS, 'studyInstanceUID', ...PATIENT_DETAILS, 'instanceNumber'] as const

export type ListedObject = Pick<InstanceRecord, (typeof DETAILS)[number] | 'isUnread'>

/** The parts of a record that tell its object from others. */
export function listedObject(record: InstanceRecord): ListedObject {
  const { sopInstanceUID, seriesInstanceUID, studyInstanceUID, patientId, patientName, patientBirthDate, instanceNumber, isUnread } = record
  return { sopInstanceUID, seriesInstanceUID, studyInstanceUID, patientId, patientName, patientBirthDate, instanceNumber, isUnread }
}

/** Two descriptions can be of the same thing unless both state a value and the two differ. */
export const canBothHold = <T>(left: T | undefined, right: T | undefined): boolean => left === undefined || right === undefined || left === right

/**
 * Whether two records can be of the same object. A DICOMDIR often spells the patient differently from the files that it names,
 * and an archive that has put an examination into another study says so there alone. So only the UIDs of image and series count
 * in its records.
 */
export function isSameObject(one: ListedObject, other: ListedObject): boolean {
  const details = one.isUnread || other.isUnread ? UIDS : DETAILS
  return details.every((detail) => {
    const [left, right] = [one[detail], other[detail]]
    return canBothHold(left, right) || (detail === 'sopInstanceUID' && uidInFile(String(left)) === uidInFile(String(right)))
  })
}
