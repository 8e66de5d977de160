import { pause } from '../../ui/index.ts'
import { cellView } from './cell-view.ts'
import { getEnabledViewport, hasLostContext, RENDERING_ENGINE_ID } from './viewports.ts'

/** A machine may take this long to start its graphics process again. */
const PATIENCE_MS = 15_000
const POLL_MS = 100
/** A page that is out of sight does not draw at all. */
const DRAWING_LIMIT_MS = 2000

const isLost = (viewportId: string) => {
  const viewport = getEnabledViewport(viewportId)
  // The canvas on the page is lost with the graphics too, and comes back later than the engine.
  return !viewport || viewport.canvas.getContext('2d')?.isContextLost() !== false
}

/**
 * Draws these viewports anew and settles once all of them are on the page. To be called before the page's canvases are copied, since
 * they are black after the graphics were lost. Answers false if the graphics do not come back.
 */
export async function untilDrawn(viewportIds: readonly string[]): Promise<boolean> {
  const canDraw = () => !hasLostContext(RENDERING_ENGINE_ID) && !viewportIds.some(isLost)
  for (const end = performance.now() + PATIENCE_MS; performance.now() < end; await pause(POLL_MS)) {
    if (!canDraw()) continue
    await Promise.race([Promise.all(viewportIds.map((id) => cellView(id)?.draw())), pause(DRAWING_LIMIT_MS)])
    if (canDraw()) return true
  }
  return false
}
