/**
 * Drawings up to this width need few frames per second. They also rest between cycles, since constant movement beside
 * the tools would distract.
 */
const SMALL_PX = 120
const SMALL_STEP_MS = 1000 / 15
/** Small drawings rest for this many cycles and show their last picture. */
const SMALL_REST = 3

/** Runs the cycle of a drawing again and again. The first one starts at `begin`. Answers a function that stops it. */
export function runCycle(seconds: number, width: number, begin: number, showAt: (part: number) => void): () => void {
  const started = performance.now() - begin * seconds * 1000
  const isSmall = width < SMALL_PX
  const period = isSmall ? 1 + SMALL_REST : 1
  let cancel = () => {}
  const step = () => {
    const at = ((performance.now() - started) / 1000 / seconds) % period
    showAt(Math.min(1, at))
    if (isSmall) {
      // All small drawings change at the same moments, so that the page is painted only once for all of them.
      const wait = at > 1 ? (period - at) * seconds * 1000 : SMALL_STEP_MS - (performance.now() % SMALL_STEP_MS)
      const timer = setTimeout(step, wait)
      cancel = () => clearTimeout(timer)
    } else {
      const frame = requestAnimationFrame(step)
      cancel = () => cancelAnimationFrame(frame)
    }
  }
  step()
  return () => cancel()
}
