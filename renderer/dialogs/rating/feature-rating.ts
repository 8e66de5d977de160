/** When a feature's rating card comes up by itself, and what stays of it. */
import { reportUsage, type RatedFeature } from '../../analytics/index.ts'
import { mark, isMarked, readStored, writeStored } from '../../ui/index.ts'
import { normalizeComment, type RatingAction } from './rating-action.ts'

/** Of use without a break. */
export const FEATURE_RATING_DWELL_MS = 60_000
const FEATURE_RATING_QUIET_MS = 30 * 24 * 60 * 60 * 1000
/** Its detail is the feature whose card is to open. */
export const FEATURE_RATING_OPEN_EVENT = 'vexa:feature-rating-open'

type FeatureRatingState = { readonly neverAsk: boolean; readonly submitted: boolean; readonly lastShownAt: number }

const keyOf = (feature: RatedFeature, field: keyof FeatureRatingState) => `orvelle.featureRating.${feature}.${field}`

export function readFeatureRatingState(feature: RatedFeature): FeatureRatingState {
  return {
    neverAsk: isMarked(keyOf(feature, 'neverAsk')),
    submitted: isMarked(keyOf(feature, 'submitted')),
    lastShownAt: Math.max(0, Number.parseInt(readStored(keyOf(feature, 'lastShownAt')) ?? '', 10) || 0),
  }
}

export function featureRatingAutoEligible({ neverAsk, submitted, lastShownAt }: FeatureRatingState, now: number): boolean {
  return !neverAsk && !submitted && (lastShownAt === 0 || now - lastShownAt >= FEATURE_RATING_QUIET_MS)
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
  // Who has opened the card himself has turned nothing down by closing it.
  if (action.kind === 'never' || source === 'auto') reportUsage({ type: 'featureRatingDismissed', feature, reason: action.kind })
}
