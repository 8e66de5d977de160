/** Decides when the rating card of a feature opens by itself, and stores what the user answers. */
import { reportUsage, type RatedFeature } from '../../analytics/index.ts'
import { mark, isMarked, writeStored } from '../../ui/index.ts'
import { isQuietTime, readNumber } from './quiet-time.ts'
import { normalizeComment, type RatingAction } from './rating-action.ts'

/** How long a feature must be in use without a break before its card opens. */
export const FEATURE_RATING_DWELL_MS = 60_000
/** Opens the rating card of the feature that the event names as its detail. */
export const FEATURE_RATING_OPEN_EVENT = 'vexa:feature-rating-open'

type FeatureRatingState = { readonly neverAsk: boolean; readonly submitted: boolean; readonly lastShownAt: number }

const keyOf = (feature: RatedFeature, field: keyof FeatureRatingState) => `orvelle.featureRating.${feature}.${field}`

export function readFeatureRatingState(feature: RatedFeature): FeatureRatingState {
  return {
    neverAsk: isMarked(keyOf(feature, 'neverAsk')),
    submitted: isMarked(keyOf(feature, 'submitted')),
    lastShownAt: readNumber(keyOf(feature, 'lastShownAt')),
  }
}

export function featureRatingAutoEligible({ neverAsk, submitted, lastShownAt }: FeatureRatingState, now: number): boolean {
  return !neverAsk && !submitted && !isQuietTime(lastShownAt, now)
}

export const persistFeatureRatingShown = (feature: RatedFeature, now: number) => writeStored(keyOf(feature, 'lastShownAt'), String(now))

export type RatedUse = { readonly feature: RatedFeature; readonly source: 'auto' | 'manual'; readonly modality?: 'CT' | 'MR' }

export function answerFeatureRating({ feature, source, modality }: RatedUse, action: RatingAction): void {
  if (action.kind === 'submit') {
    mark(keyOf(feature, 'submitted'))
    const { stars, comment } = action
    const given = { ...(stars !== undefined && { stars }), ...(modality && { modality }) }
    reportUsage({ type: 'featureRated', feature, source, comment: normalizeComment(comment), ...given })
    return
  }
  if (action.kind === 'never') mark(keyOf(feature, 'neverAsk'))
  // A user who has opened the card and closes it again has refused nothing.
  if (action.kind === 'never' || source === 'auto') reportUsage({ type: 'featureRatingDismissed', feature, reason: action.kind })
}
