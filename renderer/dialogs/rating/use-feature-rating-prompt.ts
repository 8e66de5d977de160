import { useEffect, useEffectEvent, useState } from 'react'
import type { RatedFeature } from '../../analytics/index.ts'
import { topDialog } from '../../ui/index.ts'
import {
  answerFeatureRating, FEATURE_RATING_DWELL_MS, FEATURE_RATING_OPEN_EVENT, featureRatingAutoEligible, persistFeatureRatingShown,
  readFeatureRatingState, type RatedUse,
} from './feature-rating.ts'
import type { RatingAction } from './rating-action.ts'

type PromptInput = {
  readonly feature: RatedFeature
  /** Whether the feature is in use at this moment. */
  readonly active: boolean
  readonly modality?: 'CT' | 'MR'
}

/** Decides when to ask for a rating of a feature. Show the rating card while `open` is true. */
export function useFeatureRatingPrompt({ feature, active, modality }: PromptInput) {
  const [source, setSource] = useState<RatedUse['source'] | null>(null)

  const comeUp = useEffectEvent(() => {
    const now = Date.now()
    if (source !== null || !featureRatingAutoEligible(readFeatureRatingState(feature), now)) return
    persistFeatureRatingShown(feature, now)
    setSource('auto')
  })

  useEffect(() => {
    if (!active) return undefined
    const timer = setInterval(() => {
      // The user could not answer a card beneath a dialog, and the next Escape would close the card instead of the dialog.
      if (topDialog()) return
      clearInterval(timer)
      comeUp()
    }, FEATURE_RATING_DWELL_MS)
    const openManual = (event: Event) => {
      if ((event as CustomEvent).detail !== feature) return
      // The feature may be in use in several cells, but only one of them is to open the card.
      event.stopImmediatePropagation()
      setSource('manual')
    }
    window.addEventListener(FEATURE_RATING_OPEN_EVENT, openManual)
    return () => {
      clearInterval(timer)
      window.removeEventListener(FEATURE_RATING_OPEN_EVENT, openManual)
    }
  }, [active, feature])

  return {
    open: source !== null,
    source: source ?? 'manual',
    onAction(action: RatingAction) {
      if (source === null) return
      setSource(null)
      answerFeatureRating({ feature, source, ...(modality && { modality }) }, action)
    },
  }
}
