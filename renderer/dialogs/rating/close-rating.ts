/** Asks for a rating before the last window closes. */
import { createStore } from 'zustand/vanilla'
import { reportUsage } from '../../analytics/index.ts'
import { persistCloseRatingDismissedNever, persistCloseRatingSubmitted } from './close-rating-eligibility.ts'
import { normalizeComment, type RatingAction } from './rating-action.ts'

/** What follows the answer. It is set while the user is being asked. */
export const closeRating = createStore((): { readonly proceed: (() => void) | null } => ({ proceed: null }))

export const askForCloseRating = (proceed: () => void): void => closeRating.setState({ proceed })

export function answerCloseRating(action: RatingAction): void {
  const { proceed } = closeRating.getState()
  if (!proceed) return
  closeRating.setState({ proceed: null })
  if (action.kind === 'submit' && action.stars !== undefined) {
    persistCloseRatingSubmitted()
    reportUsage({ type: 'appRated', stars: action.stars, comment: normalizeComment(action.comment) })
  } else {
    const reason = action.kind === 'never' ? 'never' : 'later'
    if (reason === 'never') persistCloseRatingDismissedNever()
    reportUsage({ type: 'appRatingDismissed', reason })
  }
  proceed()
}
