import { checkEligibilityInSteps } from '#shared/studies/volume-eligibility.ts'
import { positionsOf } from '#shared/geometry/slices/slice-spacing.ts'
import { checkVolume3dEligibility } from '#shared/studies/volume3d-eligibility.ts'
import { pickDisplayableInstances } from '#shared/images/instance-predicates.ts'
import { indexByUid } from '#shared/images/own-uids.ts'
import { singleFrames } from '#shared/images/single-frames.ts'
import type { Steps } from '#shared/steps.ts'
import type { IndexSeries } from '#shared/studies/study-index.ts'
import { hasUnplacedImages } from '../state/cell-plane.ts'
import { candidatesOf } from './spokesmen.ts'
import { idsOf, isTruncated, stackFramesOf } from './stack-frames.ts'

/**
 * Works out in short steps what cells, toolbar and study list will ask about a series. With many images each answer takes a
 * moment. All answers are remembered, so that the page does not have to wait for them later.
 */
export function* lookAhead(series: IndexSeries): Steps<void> {
  const { instances } = series
  yield* positionsOf.inSteps(singleFrames(pickDisplayableInstances(instances)))
  yield* checkEligibilityInSteps(series)
  yield
  checkVolume3dEligibility(series)
  yield
  yield* hasUnplacedImages.inSteps(instances)
  yield* indexByUid.inSteps(instances)
  yield* isTruncated.inSteps(instances)
  yield* candidatesOf.inSteps(instances)
  const frames = yield* stackFramesOf.inSteps(instances)
  yield
  idsOf(frames)
  yield
}
