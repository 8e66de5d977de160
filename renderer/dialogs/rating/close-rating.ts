/** Asks for a rating before the last window closes. The host keeps that window open until it hears that the page is done. */
import { createStore } from 'zustand/vanilla'
import { flushAnalyticsBeforeAppClose, reportUsage } from '../../analytics/index.ts'
import { leaveWindow } from '../../leaving/index.ts'
import { scanSession } from '../../session/index.ts'
import {
  isCloseRatingEligible, persistCloseRatingDismissedNever, persistCloseRatingSubmitted, readCloseRatingPromptState,
} from './close-rating-eligibility.ts'
import { normalizeComment, type RatingAction } from './rating-action.ts'

const FLUSH_UNASKED_MS = 1500
const FLUSH_ANSWERED_MS = 2000

/** The number of the host's request. It is set while the user is being asked. */
export const closeRating = createStore((): { readonly requestId: number | null } => ({ requestId: null }))

async function letClose(requestId: number, maxWaitMs: number): Promise<void> {
  await flushAnalyticsBeforeAppClose(maxWaitMs).catch((error: unknown) => console.warn('The last statistics are lost:', error))
  await vexa.completeCloseRatingRequest(requestId)
}

/** Decides what the user is asked when he closes the window, until the answered function is called. */
export function followCloseRequests(): () => void {
  let hasViewedStudy = scanSession.getState().firstImageShown
  const stopWatching = scanSession.subscribe(({ firstImageShown }) => {
    hasViewedStudy ||= firstImageShown
  })
  const stopListening = vexa.onCloseRatingRequest((requestId, isLast) => {
    const answer = () => {
      const isEligible = isLast && isCloseRatingEligible(readCloseRatingPromptState(), hasViewedStudy)
      if (!isEligible) return void letClose(requestId, FLUSH_UNASKED_MS)
      closeRating.setState({ requestId })
    }
    leaveWindow(answer, () => void vexa.cancelClose(requestId))
  })
  return () => {
    stopWatching()
    stopListening()
  }
}

export async function answerCloseRating(action: RatingAction): Promise<void> {
  const { requestId } = closeRating.getState()
  if (requestId === null) return
  closeRating.setState({ requestId: null })
  if (action.kind === 'submit' && action.stars !== undefined) {
    persistCloseRatingSubmitted()
    reportUsage({ type: 'appRated', stars: action.stars, comment: normalizeComment(action.comment) })
  } else {
    const reason = action.kind === 'never' ? 'never' : 'later'
    if (reason === 'never') persistCloseRatingDismissedNever()
    reportUsage({ type: 'appRatingDismissed', reason })
  }
  await letClose(requestId, FLUSH_ANSWERED_MS)
}
