/** Finds the image whose window suits all images of a volume or a film. It is called their spokesman. */
import { groupSlices } from '#shared/geometry/slices/slice-groups.ts'
import { pickDisplayableInstances } from '#shared/images/instance-predicates.ts'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { singleFrames } from '#shared/images/single-frames.ts'
import { remember, rememberSteps } from '#shared/remember.ts'
import type { Steps } from '#shared/steps.ts'
import type { ImageId } from '../../imaging/index.ts'
import type { ListedSeries } from '../state/listed-series.ts'
import { idsOf, stackFramesOf, type StackFrame } from './stack-frames.ts'

/**
 * Answers the spokesman of each image. It is the image in the middle of the volume, since the first and the last often show
 * little of the body, or the one in the middle of the film. A radiograph is its own spokesman.
 */
export const spokesmenOf = rememberSteps(function* (instances: readonly InstanceRecord[]): Steps<ReadonlyMap<ImageId, StackFrame>> {
  const spokesmen = new Map<ImageId, StackFrame>()
  for (const group of yield* groupSlices(singleFrames(pickDisplayableInstances(instances)))) {
    const frames = yield* stackFramesOf.inSteps(group)
    const middle = frames[(frames.length - 1) >> 1]!
    for (const { imageId } of frames) spokesmen.set(imageId, middle)
  }
  return spokesmen
})

/**
 * The same for a series as it is listed. Phases that differ in time alone have one spokesman together, so that enhancement shows. It
 * belongs to the phase in the middle, as the first was mostly taken before contrast.
 */
export const spokesmenIn = remember(({ study, series }: ListedSeries): ReadonlyMap<ImageId, StackFrame> => {
  if (!series.isPhaseOfTime) return spokesmenOf(series.instances)
  const phases = study.series.filter(({ phaseOf }) => phaseOf === series.phaseOf)
  const [spokesman] = spokesmenOf(phases[phases.length >> 1]!.instances).values()
  return new Map(spokesman && idsOf(stackFramesOf(series.instances)).map((imageId) => [imageId, spokesman]))
})
