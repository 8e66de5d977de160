/** Reports the extraction of an archive to the page as the beginning of its scan, so that one progress bar shows both. */
import type { Page } from '../core/requests.ts'
import { FEED_INTERVAL_MS } from '../scan/scan-feed.ts'

export function extractionProgressFor(page: Page, signal: AbortSignal): (filesWritten: number, files: number) => void {
  let lastSent = performance.now()
  return (filesWritten, files) => {
    const now = performance.now()
    if (signal.aborted || now - lastSent < FEED_INTERVAL_MS) return
    lastSent = now
    page.send('dicom:scanProgress', { filesProcessed: filesWritten, dicomFilesFound: 0, totalFilesExpected: files })
  }
}
