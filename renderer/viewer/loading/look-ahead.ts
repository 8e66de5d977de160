import { checkEligibilityInSteps } from '#shared/geometry/series-eligibility.ts'
import { positionsOf } from '#shared/geometry/slice-spacing.ts'
import { pickDisplayableInstances } from '#shared/instance-predicates.ts'
import type { Steps } from '#shared/steps.ts'
import type { IndexSeries } from '#shared/study-index.ts'
import { otherPlanesRefusal } from '../state/cell-plane.ts'
import { idsOf, stackFramesOf } from './stack-frames.ts'

/**
 * What cells, toolbar and study list ask of all images of a series. For a long one each answer takes a moment. All are
 * remembered, so whoever finds them one by one beforehand spares the page a wait.
 */
export function* lookAhead(series: IndexSeries): Steps<void> {
  yield* positionsOf.inSteps(pickDisplayableInstances(series.instances))
  yield* checkEligibilityInSteps(series)
  yield
  otherPlanesRefusal(series)
  const frames = yield* stackFramesOf.inSteps(series.instances)
  yield
  idsOf(frames)
  yield
}
