/** Decides whether the user is asked for a rating when the last window closes. */
import { isMarked, mark, writeStored } from '../../ui/index.ts'
import { readNumber } from './quiet-time.ts'

const CLOSE_RATING_MIN_LAUNCH_COUNT = 3
const LAUNCH_COUNT_KEY = 'orvelle.closeRating.launchCount'
const DISMISSED_NEVER_KEY = 'orvelle.closeRating.dismissedNever'
const SUBMITTED_KEY = 'orvelle.closeRating.submitted'
/** Marks that this window has been counted, even if its page is reloaded. */
const LAUNCH_COUNTED_KEY = 'orvelle.closeRating.launchCounted'

type CloseRatingPromptState = {
  readonly launchCount: number
  readonly dismissedNever: boolean
  readonly submitted: boolean
}

export function readCloseRatingPromptState(): CloseRatingPromptState {
  return {
    launchCount: readNumber(LAUNCH_COUNT_KEY),
    dismissedNever: isMarked(DISMISSED_NEVER_KEY),
    submitted: isMarked(SUBMITTED_KEY),
  }
}

function isFirstPageOfWindow(): boolean {
  try {
    if (sessionStorage.getItem(LAUNCH_COUNTED_KEY) === '1') return false
    sessionStorage.setItem(LAUNCH_COUNTED_KEY, '1')
  } catch {
    // Without storage, every page counts as a new window.
  }
  return true
}

/** Counts a start of the program. Must be called when a main window starts. */
export function noteCloseRatingLaunch(): void {
  if (isFirstPageOfWindow()) writeStored(LAUNCH_COUNT_KEY, String(readCloseRatingPromptState().launchCount + 1))
}

export const persistCloseRatingSubmitted = () => mark(SUBMITTED_KEY)
export const persistCloseRatingDismissedNever = () => mark(DISMISSED_NEVER_KEY)

/** Nobody can rate a program well before having seen images in it a few times. */
export function isCloseRatingEligible(state: CloseRatingPromptState, hasViewedStudy: boolean): boolean {
  const { launchCount, dismissedNever, submitted } = state
  return !dismissedNever && !submitted && launchCount >= CLOSE_RATING_MIN_LAUNCH_COUNT && hasViewedStudy
}
