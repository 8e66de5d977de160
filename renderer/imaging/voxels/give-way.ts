import { STRETCH_MS } from '#shared/steps.ts'

let since = 0

/** To be awaited after each small piece of long work: the page goes on answering its user in between. */
export async function giveWay(signal?: AbortSignal): Promise<void> {
  if (performance.now() - since > STRETCH_MS) {
    await new Promise((resolve) => setTimeout(resolve))
    since = performance.now()
  }
  signal?.throwIfAborted()
}
