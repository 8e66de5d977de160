import { checkEligibilityInSteps } from '#shared/studies/series-eligibility.ts'
import { positionsOf } from '#shared/geometry/slices/slice-spacing.ts'
import { checkVolume3dEligibility } from '#shared/studies/volume3d-eligibility.ts'
import { pickDisplayableInstances } from '#shared/images/instance-predicates.ts'
import { indexByUid } from '#shared/images/own-uids.ts'
import type { Steps } from '#shared/steps.ts'
import type { IndexSeries } from '#shared/studies/study-index.ts'
import { hasUnplacedImages } from '../state/cell-plane.ts'
import { spokesmenOf } from './spokesmen.ts'
import { idsOf, isTruncated, stackFramesOf } from './stack-frames.ts'

/**
 * What cells, their tools, toolbar and study list ask of all images of a series. For a long one each answer takes a moment. All are
 * remembered, so whoever finds them one by one beforehand spares the page a wait.
 */
export function* lookAhead(series: IndexSeries): Steps<void> {
  const { instances } = series
  yield* positionsOf.inSteps(pickDisplayableInstances(instances))
  yield* checkEligibilityInSteps(series)
  yield
  checkVolume3dEligibility(series)
  yield
  yield* hasUnplacedImages.inSteps(instances)
  yield* indexByUid.inSteps(instances)
  yield* isTruncated.inSteps(instances)
  yield* spokesmenOf.inSteps(instances)
  const frames = yield* stackFramesOf.inSteps(instances)
  yield
  idsOf(frames)
  yield
}
