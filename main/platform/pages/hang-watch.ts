/** Notices that a page hangs, which the browser does not report. */
import type { PageSession } from './page-session.ts'

/** Call the answer at intervals: a page that has not answered from one call to the next counts as hung. */
export function createHangWatch(page: PageSession, onHung: () => void, onResponsive: () => void): () => void {
  let isAsked = false
  let isHung = false
  const answered = () => {
    if (isHung) onResponsive()
    isAsked = isHung = false
  }
  return () => {
    if (!isAsked) {
      isAsked = true
      page.send('Runtime.evaluate', { expression: '1' }).then(answered, answered)
    } else if (!isHung) {
      isHung = true
      onHung()
    }
  }
}
