import { resizeRenderingEngine } from '../../imaging/index.ts'
import { followDisplayScale } from '../../ui/index.ts'

let resizedInFrame: CSSNumberish | null = null

/** All cells change their size at the same time. One call per frame is enough, since the engine then resizes all of them. */
function resizeOncePerFrame(): void {
  const frame = document.timeline.currentTime
  if (frame !== null && frame === resizedInFrame) return
  resizedInFrame = frame
  resizeRenderingEngine()
}

/**
 * Resizes the viewport with its element. A hidden element has no size, which is ignored, so that the picture is still there
 * when the element comes back. Answers the function that ends it.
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
