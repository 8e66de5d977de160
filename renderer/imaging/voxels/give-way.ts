import { STRETCH_MS } from '#shared/steps.ts'

let since = 0

/** Call this after each small piece of long work, so that the page can answer its user in between. */
export async function giveWay(signal?: AbortSignal): Promise<void> {
  if (performance.now() - since > STRETCH_MS) {
    await new Promise((resolve) => setTimeout(resolve))
    since = performance.now()
  }
  signal?.throwIfAborted()
}
