import { resizeRenderingEngine } from '../../imaging/index.ts'
import { followDisplayScale } from '../../ui/index.ts'

let resizedInFrame: CSSNumberish | null = null

/** The cells of a grid change size together; the engine takes all new sizes at once, within the same frame. */
function resizeOncePerFrame(): void {
  const frame = document.timeline.currentTime
  if (frame !== null && frame === resizedInFrame) return
  resizedInFrame = frame
  resizeRenderingEngine()
}

/**
 * A hidden cell has no size and keeps its picture; shown again at its former size it needs no work. Answers the function
 * that ends it.
 */
export function followSize(element: HTMLElement): () => void {
  let width = 0
  let height = 0
  const observer = new ResizeObserver(() => {
    const { clientWidth, clientHeight } = element
    if (!clientWidth || !clientHeight || (clientWidth === width && clientHeight === height)) return
    width = clientWidth
    height = clientHeight
    resizeOncePerFrame()
  })
  observer.observe(element)
  const unfollow = followDisplayScale(resizeOncePerFrame)
  return () => {
    unfollow()
    observer.disconnect()
  }
}
