/**
 * Names a study of one patient. Some programs that remove the patient's name give the studies of several patients one UID. What
 * was kept by the UID alone would then stand on the images of somebody else.
 */
import type { InstanceRecord } from '../images/instance-record.ts'
import { canBothHold, PATIENT_DETAILS } from '../images/listed-object.ts'

/** Tells texts apart without repeating them, so that it can stand where no patient's name may. */
export function markOf(text: string): string {
  let mark = 0
  for (const character of text) mark = (Math.imul(mark, 31) + character.charCodeAt(0)) >>> 0
  return mark.toString(36)
}

/** Devices write the same name and number with other letters, signs and blanks. */
export const plain = (text = '') => text.toLowerCase().replaceAll(/[^\p{L}\p{M}\p{N}]+/gu, ' ').trim()

/**
 * The study's UID and, after a blank, a mark for each detail of the patient that the image states. A DICOMDIR often spells the
 * patient differently from the files, so its records say nothing of him here.
 */
export function studyKeyOf(studyUID: string, image: Pick<InstanceRecord, (typeof PATIENT_DETAILS)[number] | 'isUnread'> | undefined): string {
  const details = PATIENT_DETAILS.map((detail) => (image?.isUnread ? '' : plain(image?.[detail])))
  return details.some(Boolean) ? `${studyUID} ${details.map((text) => text && markOf(`${studyUID} ${text}`)).join('.')}` : studyUID
}

/** The parts of a key. `patient` is absent where nothing was known of him. */
export function readStudyKey(key: string): { readonly studyUID: string; readonly patient?: string } {
  const [, studyUID = key, patient] = /^(.*) ([\da-z]{0,7}\.[\da-z]{0,7}\.[\da-z]{0,7})$/.exec(key) ?? []
  return { studyUID, ...(patient && { patient }) }
}

/**
 * Whether the marks can be those of one patient. What was stored without any may be anybody's. ID and birth date are enough where both are
 * known, since one name is spelled in many ways and may be corrected.
 */
export function canBeSamePatient(one = '', other = ''): boolean {
  const [left, right] = [one, other].map((marks) => marks.split('.').map((mark) => mark || undefined))
  const [id, , birthDate] = left!.map((mark, at) => mark !== undefined && mark === right![at])
  return (id && birthDate) || left!.every((mark, at) => canBothHold(mark, right![at]))
}
