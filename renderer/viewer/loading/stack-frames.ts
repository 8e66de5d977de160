/** Lists the frames of a series in the order in which the cell shows them. */
import { pickDisplayableInstances } from '#shared/images/instance-predicates.ts'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { singleFrames } from '#shared/images/single-frames.ts'
import { remember, rememberSteps } from '#shared/remember.ts'
import { RECORDS_PER_STEP, someInSteps, type Steps } from '#shared/steps.ts'
import { imageIdsOfInstance, type ImageId } from '../../imaging/index.ts'

/** The record stands for this frame alone, except in a film. */
export type StackFrame = { readonly imageId: ImageId; readonly instance: InstanceRecord }

export const stackFramesOf = rememberSteps(function* (instances: readonly InstanceRecord[]): Steps<readonly StackFrame[]> {
  const frames: StackFrame[] = []
  for (const [index, instance] of singleFrames(pickDisplayableInstances(instances)).entries()) {
    if (index % RECORDS_PER_STEP === 0) yield
    for (const imageId of imageIdsOfInstance(instance)) frames.push({ imageId, instance })
  }
  return frames
})

/** Whether some file of the series has more frames than the program shows. */
export const isTruncated = rememberSteps((instances: readonly InstanceRecord[]) => someInSteps(instances, ({ frameCountTruncated }) => frameCountTruncated === true))

export const idsOf = remember((frames: readonly StackFrame[]): readonly ImageId[] => frames.map(({ imageId }) => imageId))
