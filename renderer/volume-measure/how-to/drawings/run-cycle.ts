/** Drawings up to this width need few frames per second. */
const SMALL_PX = 120
const SMALL_STEP_MS = 1000 / 15

/** Runs the cycle of a drawing again and again. The first one starts at `begin`. Answers a function that stops it. */
export function runCycle(seconds: number, width: number, begin: number, showAt: (part: number) => void): () => void {
  const started = performance.now() - begin * seconds * 1000
  let cancel = () => {}
  const step = () => {
    showAt(((performance.now() - started) / 1000 / seconds) % 1)
    if (width < SMALL_PX) {
      // All small drawings change at the same moments, so that the page is painted only once for all of them.
      const timer = setTimeout(step, SMALL_STEP_MS - (performance.now() % SMALL_STEP_MS))
      cancel = () => clearTimeout(timer)
    } else {
      const frame = requestAnimationFrame(step)
      cancel = () => cancelAnimationFrame(frame)
    }
  }
  step()
  return () => cancel()
}
