/** Finds the images of which one has a window that suits all of a volume or a film. That one is called their spokesman. */
import { groupSlices } from '#shared/geometry/slices/slice-groups.ts'
import { pickDisplayableInstances } from '#shared/images/instance-predicates.ts'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { isUptake } from '#shared/images/modality.ts'
import { singleFrames } from '#shared/images/single-frames.ts'
import { remember, rememberSteps } from '#shared/remember.ts'
import type { Steps } from '#shared/steps.ts'
import { initialRange, tellsWindow, type ImageId } from '../../imaging/index.ts'
import type { ListedSeries } from '../state/listed-series.ts'
import { idsOf, stackFramesOf, type StackFrame } from './stack-frames.ts'

export type Candidates = ReadonlyMap<ImageId, readonly StackFrame[]>

/** With the window of a slice through the bladder the rest of a PET would be black, and with that of the legs white. */
const UPTAKE_CANDIDATES = 9

/**
 * Only the image in the middle of the volume or the film may speak for the others, since the first and the last often show little of the
 * body. Where a tracer is shown, one of several may, from head to foot.
 */
function candidatesAmong(frames: readonly StackFrame[]): readonly StackFrame[] {
  const count = isUptake(frames[0]!.instance.modality) ? Math.min(UPTAKE_CANDIDATES, frames.length) : 1
  return Array.from({ length: count }, (_, at) => frames[Math.floor(((at + 0.5) / count) * (frames.length - 1))]!)
}

/** Answers for each image those that may speak for it. A radiograph is its own spokesman. */
export const candidatesOf = rememberSteps(function* (instances: readonly InstanceRecord[]): Steps<Candidates> {
  const candidates = new Map<ImageId, readonly StackFrame[]>()
  for (const group of yield* groupSlices(singleFrames(pickDisplayableInstances(instances)))) {
    const frames = yield* stackFramesOf.inSteps(group)
    const own = candidatesAmong(frames)
    for (const { imageId } of frames) candidates.set(imageId, own)
  }
  return candidates
})

/**
 * The same for a series as it is listed. Phases that differ in time alone have one spokesman together, so that enhancement shows. It
 * belongs to the phase in the middle, as the first was mostly taken before contrast.
 */
export const candidatesIn = remember(({ study, series }: ListedSeries): Candidates => {
  if (!series.isPhaseOfTime) return candidatesOf(series.instances)
  const phases = study.series.filter(({ phaseOf }) => phaseOf === series.phaseOf)
  const [shared] = candidatesOf(phases[phases.length >> 1]!.instances).values()
  return new Map(shared && idsOf(stackFramesOf(series.instances)).map((imageId) => [imageId, shared]))
})

/** The spokesmen that have been found, by those of which they are one. */
const found = new WeakMap<readonly StackFrame[], ImageId>()

export const spokesmanAmong = (candidates: readonly StackFrame[] | undefined): ImageId | undefined => candidates && found.get(candidates)

/** The spokesman's place among the candidates, from the narrowest window to the widest. Half of a PET may be legs, which shine little. */
const PLACE_OF_SPOKESMAN = 0.7

/** How wide a window a loaded image asks for. Where its file states none, its values have to be looked through. */
function widthOfWindow(imageId: ImageId): number {
  const { lower, upper } = initialRange(imageId)!
  return upper - lower
}

/** Finds the spokesman among candidates that have been read, as far as they can be. */
export function elect(candidates: readonly StackFrame[]): void {
  const able = idsOf(candidates).filter(tellsWindow).map((imageId) => ({ imageId, width: widthOfWindow(imageId) })).toSorted((a, b) => a.width - b.width)
  const best = able[Math.floor(able.length * PLACE_OF_SPOKESMAN)]
  if (best) found.set(candidates, best.imageId)
}
