/** The frames of a series in the order in which they stand on the stack. */
import { pickDisplayableInstances } from '#shared/instance-predicates.ts'
import type { InstanceRecord } from '#shared/instance-record.ts'
import { imageIdsOfInstance, type ImageId } from '../imaging/index.ts'

export type StackFrame = { readonly imageId: ImageId; readonly instance: InstanceRecord }

export type StackFrames = {
  readonly frames: readonly StackFrame[]
  /** The broken ones included. */
  readonly total: number
  readonly instanceCount: number
}

/** `broken` names the frames that could not be loaded and are passed over. */
export function stackFramesOf(instances: readonly InstanceRecord[], broken: ReadonlySet<ImageId>): StackFrames {
  const displayable = pickDisplayableInstances(instances)
  const all = displayable.flatMap((instance) => imageIdsOfInstance(instance).map((imageId) => ({ imageId, instance })))
  return {
    frames: broken.size > 0 ? all.filter(({ imageId }) => !broken.has(imageId)) : all,
    total: all.length,
    instanceCount: displayable.length,
  }
}
