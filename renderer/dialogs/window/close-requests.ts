/**
 * Answers the host when the user closes the window. He is asked before he loses work, and in the last window for a rating. The host keeps the
 * window open until it hears that the page is done.
 */
import { flushAnalyticsBeforeAppClose } from '../../analytics/index.ts'
import { leaveWindow } from '../../leaving/index.ts'
import { scanSession } from '../../session/index.ts'
import { isCloseRatingEligible, readCloseRatingPromptState } from '../rating/close-rating-eligibility.ts'
import { askForCloseRating } from '../rating/close-rating.ts'

const FLUSH_UNASKED_MS = 1500
const FLUSH_ANSWERED_MS = 2000

async function letClose(requestId: number, maxWaitMs: number): Promise<void> {
  await flushAnalyticsBeforeAppClose(maxWaitMs).catch((error: unknown) => console.warn('The last statistics are lost:', error))
  await vexa.completeCloseRatingRequest(requestId)
}

/** Does so until the answered function is called. */
export function followCloseRequests(): () => void {
  let hasViewedStudy = scanSession.getState().firstImageShown
  const stopWatching = scanSession.subscribe(({ firstImageShown }) => {
    hasViewedStudy ||= firstImageShown
  })
  const stopListening = vexa.onCloseRatingRequest((requestId, isLast) => {
    const proceed = () => {
      const isRated = isLast && isCloseRatingEligible(readCloseRatingPromptState(), hasViewedStudy)
      if (isRated) askForCloseRating(() => void letClose(requestId, FLUSH_ANSWERED_MS))
      else void letClose(requestId, FLUSH_UNASKED_MS)
    }
    leaveWindow(proceed, () => void vexa.cancelClose(requestId))
  })
  return () => {
    stopWatching()
    stopListening()
  }
}
