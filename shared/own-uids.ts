/**
 * Some programs that remove the patient's name give all images of a series one UID, or none. Whoever keeps something for
 * one image of them tells it from the others by its number.
 */
import type { InstanceRecord } from './instance-record.ts'
import { remember } from './remember.ts'

export const numberedUid = (uid: string | undefined, instanceNumber: number | undefined): string => `${uid ?? ''} ${instanceNumber ?? ''}`.trim()

/** The same list where each image has a UID of its own. */
export const withOwnUids = remember((instances: readonly InstanceRecord[]): readonly InstanceRecord[] => {
  const counts = new Map<string | undefined, number>([[undefined, 2]])
  for (const { sopInstanceUID: uid } of instances) counts.set(uid, (counts.get(uid) ?? 0) + 1)
  const hasOwn = ({ sopInstanceUID: uid }: InstanceRecord) => counts.get(uid) === 1
  if (instances.every(hasOwn)) return instances
  return instances.map((each) => (hasOwn(each) ? each : { ...each, sopInstanceUID: numberedUid(each.sopInstanceUID, each.instanceNumber) }))
})
