/**
 * Some programs that remove the patient's name give all images of a series one UID, or none. Such images are told apart
 * by their numbers, or by their positions where the numbers went too.
 */
import type { InstanceRecord } from './instance-record.ts'
import { remember, rememberSteps } from '../remember.ts'
import { RECORDS_PER_STEP, type Steps } from '../steps.ts'

export const numberedUid = (uid: string | undefined, instanceNumber: number | undefined, position: readonly number[] = []): string =>
  `${uid ?? ''} ${instanceNumber ?? position.join(' ')}`.trim()

/** The UID that the file states, for one that may have been numbered. The number follows a blank, which no UID contains. */
export const uidInFile = (uid: string): string => uid.split(' ', 1)[0]!

/** The index of each image in the list. Of several images with one UID the last counts. */
export const indexByUid = rememberSteps(function* (instances: readonly InstanceRecord[]): Steps<ReadonlyMap<string, number>> {
  const indexes = new Map<string, number>()
  for (const [index, { sopInstanceUID: uid }] of instances.entries()) {
    if (index % RECORDS_PER_STEP === 0) yield
    if (uid) indexes.set(uid, index)
  }
  return indexes
})

/**
 * Gives each image that shares its UID, or has none, one of its own. Where no image needs one, the answer is the given
 * list.
 */
export const withOwnUids = remember((instances: readonly InstanceRecord[]): readonly InstanceRecord[] => {
  if (indexByUid(instances).size === instances.length) return instances
  const counts = new Map<string | undefined, number>([[undefined, 2]])
  for (const { sopInstanceUID: uid } of instances) counts.set(uid, (counts.get(uid) ?? 0) + 1)
  const hasOwn = ({ sopInstanceUID: uid }: InstanceRecord) => counts.get(uid) === 1
  return instances.map((each) => {
    const { sopInstanceUID, instanceNumber, imagePositionPatient } = each
    return hasOwn(each) ? each : { ...each, sopInstanceUID: numberedUid(sopInstanceUID, instanceNumber, imagePositionPatient) }
  })
})
