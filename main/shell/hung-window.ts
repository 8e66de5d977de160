/**
 * Lets the user close a window whose page hangs. The window's own button cannot, since the browser waits for the page to say whether
 * the window may close.
 */
import type { Desktop, DesktopWindow } from '../core/desktop.ts'
import { tMain } from '../core/host-texts.ts'
import { createWorkQueue } from '../core/work-queue.ts'

/** Long work also keeps a page from answering. It rarely takes so long. */
const ASK_AFTER_MS = 30_000

/** What ends the question about each window whose page hangs. */
const hung = new Map<number, () => void>()

/** Two questions at once would look alike, and the second would cancel the first. */
const inLine = createWorkQueue()

async function wantsToClose(desktop: Desktop, ending: AbortController): Promise<boolean> {
  if (ending.signal.aborted) return false
  // The question comes by itself, maybe while the user types elsewhere. So neither Enter nor Escape closes the window.
  const buttons = [tMain('dialog.wait'), tMain('dialog.closeWindow'), tMain('dialog.cancel')]
  // It has no owner, since a system without dialogs would show it in the owner's page, which hangs.
  const answer = await desktop.showMessage(undefined, { kind: 'question', title: 'Orvelle', message: tMain('dialog.hungMessage'), buttons }, ending)
  return answer === 1 && !ending.signal.aborted
}

export function offerToClose(desktop: Desktop, window: DesktopWindow): void {
  withdrawOffer(window)
  const ending = new AbortController()
  let timer: NodeJS.Timeout
  async function ask(): Promise<void> {
    if (await inLine(() => wantsToClose(desktop, ending))) window.close()
    // Whoever waits has no other way to close the window if its page never answers again.
    else if (!ending.signal.aborted) askLater()
  }
  function askLater(): void {
    timer = setTimeout(() => {
      ask().catch((error: unknown) => console.error('[hung] the user could not be asked:', error))
    }, ASK_AFTER_MS)
  }
  askLater()
  hung.set(window.id, () => {
    clearTimeout(timer)
    ending.abort()
  })
}

/** Call when the page answers again, or its window has closed. */
export function withdrawOffer({ id }: DesktopWindow): void {
  hung.get(id)?.()
  hung.delete(id)
}
