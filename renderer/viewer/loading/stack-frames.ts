/** The frames of a series in the order in which they stand on the stack. */
import { pickDisplayableInstances } from '#shared/instance-predicates.ts'
import type { InstanceRecord } from '#shared/instance-record.ts'
import { remember } from '#shared/remember.ts'
import { imageIdsOfInstance, type ImageId } from '../../imaging/index.ts'

export type StackFrame = { readonly imageId: ImageId; readonly instance: InstanceRecord }

export function stackFramesOf(instances: readonly InstanceRecord[]): StackFrame[] {
  return pickDisplayableInstances(instances).flatMap((instance) =>
    imageIdsOfInstance(instance).map((imageId) => ({ imageId, instance })),
  )
}

export const idsOf = remember((frames: readonly StackFrame[]): readonly ImageId[] => frames.map(({ imageId }) => imageId))
