/** Notices that a page hangs, which the browser does not report. */
import type { PageSession } from './page-session.ts'

/** Call the answer at intervals: a page that leaves two calls in a row unanswered counts as hung. */
export function createHangWatch(page: PageSession, onHung: () => void, onResponsive: () => void): () => void {
  /** How many calls have come since the page was asked. */
  let unanswered: number | undefined
  const answered = () => {
    if (unanswered! > 1) onResponsive()
    unanswered = undefined
  }
  return () => {
    if (unanswered === undefined) {
      unanswered = 0
      page.send('Runtime.evaluate', { expression: '1' }).then(answered, answered)
      return
    }
    unanswered++
    if (unanswered === 1) page.wake()
    else if (unanswered === 2) onHung()
  }
}
