/** Long loops work in stretches, between which the host answers others. */
const STRETCH_MS = 10

/** `if (stretch.isOver()) await stretch.next()` inside the loop. */
export function startStretch(): { isOver(): boolean; next(): Promise<void> } {
  let started = performance.now()
  return {
    isOver: () => performance.now() - started > STRETCH_MS,
    async next() {
      await new Promise((resolve) => setImmediate(resolve))
      started = performance.now()
    },
  }
}
