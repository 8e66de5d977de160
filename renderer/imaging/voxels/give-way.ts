/** How long work may hold the page at a stretch; well below what a user notices. */
const AT_A_STRETCH_MS = 8

let since = 0

/** To be awaited after each small piece of long work: the page goes on answering its user in between. */
export async function giveWay(signal?: AbortSignal): Promise<void> {
  if (performance.now() - since > AT_A_STRETCH_MS) {
    await new Promise((resolve) => setTimeout(resolve))
    since = performance.now()
  }
  signal?.throwIfAborted()
}
