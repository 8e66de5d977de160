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
    // Minimised while it is busy, a page may fall asleep: it waits until the browser has drawn it, which that does only for a window in
    // sight, or for a picture.
    if (unanswered === 1) page.tell('Page.captureScreenshot', { format: 'jpeg', quality: 0 })
    else if (unanswered === 2) onHung()
  }
}
