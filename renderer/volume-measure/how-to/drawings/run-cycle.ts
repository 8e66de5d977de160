/** Up to this width a movement needs few pictures, and one without end would be in the way. */
const SMALL_PX = 120
const SMALL_STEP_MS = 1000 / 15
/** Small ones show their finished picture for so many cycles. */
const SMALL_REST = 3

/** Shows one part of a cycle after the other, from `begin` to 1 and on from 0; answers how to stop. */
export function runCycle(seconds: number, width: number, begin: number, showAt: (part: number) => void): () => void {
  const started = performance.now() - begin * seconds * 1000
  const isSmall = width < SMALL_PX
  const period = isSmall ? 1 + SMALL_REST : 1
  let cancel = () => {}
  const step = () => {
    const at = ((performance.now() - started) / 1000 / seconds) % period
    showAt(Math.min(1, at))
    if (isSmall) {
      // All small ones move at the same moments, so that the page is drawn once for all of them.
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
