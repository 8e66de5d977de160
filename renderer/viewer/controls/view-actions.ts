import { getEnabledViewport } from '../../imaging/index.ts'

const ZOOM_STEP = 1.25
const ZOOM_MIN = 0.1
const ZOOM_MAX = 40

export function zoomBy(viewportId: string, steps: 1 | -1): void {
  const viewport = getEnabledViewport(viewportId)
  if (!viewport) return
  viewport.setZoom(Math.min(ZOOM_MAX, Math.max(ZOOM_MIN, viewport.getZoom() * ZOOM_STEP ** steps)))
  viewport.render()
}

/** The whole image, centred; rotation and flips stay. */
export function fitImage(viewportId: string): void {
  const viewport = getEnabledViewport(viewportId)
  if (!viewport) return
  viewport.setZoom(1)
  viewport.setPan([0, 0])
  viewport.render()
}
