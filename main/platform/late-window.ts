/** Whatever keeps the first window from coming: after some time the user hears of it, and may end the program. */

const LATE_MS = 20_000

export type WindowWatch = {
  /** Call when the user starts the program once more, because he sees nothing of it. */
  startedAgain(): void
  /** Call when the window is there, or another message tells what is wrong. */
  end(): void
}

export function watchForWindow(quit: () => void): WindowWatch {
  let timer = setTimeout(ask, LATE_MS)
  /** Closes the question that is open. */
  let question: AbortController | undefined
  let isOver = false

  async function ask(): Promise<void> {
    const own = (question = new AbortController())
    // Only a late start needs the dialogs before its window is there.
    const { wantsToWait } = await import('./start-messages.ts')
    const waits = isOver || (await wantsToWait(own))
    if (isOver || question !== own) return
    if (!waits) return quit()
    question = undefined
    timer = setTimeout(ask, LATE_MS)
  }

  return {
    // The question may lie hidden behind other windows, so it is asked anew.
    startedAgain: () => void (question && !isOver && ask()),
    end() {
      isOver = true
      clearTimeout(timer)
      question?.abort()
    },
  }
}
