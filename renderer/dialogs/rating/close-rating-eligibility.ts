/** Whether the user is asked for a rating when the last window closes. */
import { isMarked, mark, readStored, writeStored } from '../../ui/index.ts'

const CLOSE_RATING_MIN_LAUNCH_COUNT = 3
const LAUNCH_COUNT_KEY = 'orvelle.closeRating.launchCount'
const DISMISSED_NEVER_KEY = 'orvelle.closeRating.dismissedNever'
const SUBMITTED_KEY = 'orvelle.closeRating.submitted'
/** For this window, also over reloads of its page. */
const LAUNCH_COUNTED_KEY = 'orvelle.closeRating.launchCounted'

type CloseRatingPromptState = { readonly launchCount: number; readonly dismissedNever: boolean; readonly submitted: boolean }

export function readCloseRatingPromptState(): CloseRatingPromptState {
  return {
    launchCount: Math.max(0, Number.parseInt(readStored(LAUNCH_COUNT_KEY) ?? '', 10) || 0),
    dismissedNever: isMarked(DISMISSED_NEVER_KEY),
    submitted: isMarked(SUBMITTED_KEY),
  }
}

function isFirstPageOfWindow(): boolean {
  try {
    if (sessionStorage.getItem(LAUNCH_COUNTED_KEY) === '1') return false
    sessionStorage.setItem(LAUNCH_COUNTED_KEY, '1')
  } catch {
    // Without storage every page counts.
  }
  return true
}

/** Once at the start of a main window. */
export function noteCloseRatingLaunch(): void {
  if (isFirstPageOfWindow()) writeStored(LAUNCH_COUNT_KEY, String(readCloseRatingPromptState().launchCount + 1))
}

export const persistCloseRatingSubmitted = () => mark(SUBMITTED_KEY)
export const persistCloseRatingDismissedNever = () => mark(DISMISSED_NEVER_KEY)

/** Nobody can say much of a program before he has seen an image in it, a few times. */
export function isCloseRatingEligible({ launchCount, dismissedNever, submitted }: CloseRatingPromptState, hasViewedStudy: boolean): boolean {
  return !dismissedNever && !submitted && launchCount >= CLOSE_RATING_MIN_LAUNCH_COUNT && hasViewedStudy
}
