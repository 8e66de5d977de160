/**
 * A path promises nothing: another stick, disc or share may lie there by now, with files of the same names. So whoever
 * reads a file says which object the study list has there, and is given no other.
 */
import type { InstanceRecord } from './instance-record.ts'
import { uidInFile } from './own-uids.ts'

const UIDS = ['sopInstanceUID', 'seriesInstanceUID', 'studyInstanceUID'] as const
/** Some programs that remove the patient's name give many images one UID, or none; the rest then tells them apart. */
const DETAILS = [...UIDS, 'patientId', 'patientName', 'patientBirthDate', 'instanceNumber'] as const

export type ListedObject = Pick<InstanceRecord, (typeof DETAILS)[number] | 'isUnread'>

/** What of a record tells its object from others. */
export function listedObject(record: InstanceRecord): ListedObject {
  const { sopInstanceUID, seriesInstanceUID, studyInstanceUID, patientId, patientName, patientBirthDate, instanceNumber, isUnread } = record
  return { sopInstanceUID, seriesInstanceUID, studyInstanceUID, patientId, patientName, patientBirthDate, instanceNumber, isUnread }
}

/**
 * Whether nothing speaks against it; what only one of them states does not. A DICOMDIR often spells the patient otherwise
 * than the files that it names, so that of its records only the UIDs count.
 */
export function isSameObject(one: ListedObject, other: ListedObject): boolean {
  const details = one.isUnread || other.isUnread ? UIDS : DETAILS
  return details.every((detail) => {
    const [left, right] = [one[detail], other[detail]]
    if (left === undefined || right === undefined || left === right) return true
    return detail === 'sopInstanceUID' && uidInFile(String(left)) === uidInFile(String(right))
  })
}
