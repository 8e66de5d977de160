import { checkEligibilityInSteps } from '#shared/geometry/series-eligibility.ts'
import { positionsOf } from '#shared/geometry/slice-spacing.ts'
import { pickDisplayableInstances } from '#shared/instance-predicates.ts'
import type { Steps } from '#shared/steps.ts'
import type { IndexSeries } from '#shared/study-index.ts'
import { otherPlanesRefusal, stackFramesOf } from '../../viewer/index.ts'

/**
 * What the study list, the cells and the toolbar ask of all images of a series. For a long one each answer takes a
 * moment. They are remembered, so whoever finds them one by one beforehand spares the page a wait.
 */
export function* lookAhead(series: IndexSeries): Steps<void> {
  yield* positionsOf.inSteps(pickDisplayableInstances(series.instances))
  yield* checkEligibilityInSteps(series)
  yield
  otherPlanesRefusal(series)
  yield* stackFramesOf.inSteps(series.instances)
}
