/** Handles errors that nobody caught: the console takes them to the host's log, and the statistics count them. */
import { reportUsage, type ErrorArea } from '../analytics/index.ts'

/**
 * This rejection is ignored. A decoder ran off the end of a truncated file, and the load of that file has already been
 * counted as failed.
 */
const TRUNCATED_STREAM = /^Stream has insufficient data: requested \d+ bytes at offset \d+/

export function isHarmlessRejection(reason: unknown): boolean {
  const message = reason instanceof Error ? reason.message : reason
  return typeof message === 'string' && TRUNCATED_STREAM.test(message)
}

export function watchWindowErrors(area: ErrorArea): void {
  window.addEventListener('error', ({ error }) => reportUsage({ type: 'appError', area, code: 'uncaught', error }))
  window.addEventListener('unhandledrejection', (event) => {
    if (isHarmlessRejection(event.reason)) event.preventDefault()
    else reportUsage({ type: 'appError', area, code: 'unhandled_rejection', error: event.reason })
  })
}
