/** Long work is done in stretches, between which the thread hears the messages that have come. */

export const STRETCH_MS = 24

const { port1, port2 } = new MessageChannel()
const waiting: (() => void)[] = []
port1.onmessage = () => waiting.shift()?.()

/**
 * Settles once the messages that have come are handled. A timer would take longer, for browsers slow down timers that
 * follow each other.
 */
export const hearMessages = () =>
  new Promise<void>((resolve) => {
    waiting.push(resolve)
    port2.postMessage(null)
  })

/** `work` yields the share that is done. Answers false if `goesOn` has ended the work between two stretches. */
export async function inStretches(work: Iterable<number>, tellShare?: (share: number) => void, goesOn = () => true): Promise<boolean> {
  let since = performance.now()
  for (const share of work) {
    if (performance.now() - since < STRETCH_MS) continue
    tellShare?.(share)
    await hearMessages()
    if (!goesOn()) return false
    since = performance.now()
  }
  return true
}
