import { cellView, WHOLE_IMAGE } from '../../imaging/index.ts'

const ZOOM_STEP = 1.25
const ZOOM_MIN = 0.1
const ZOOM_MAX = 40

export function zoomBy(viewportId: string, steps: 1 | -1): void {
  const view = cellView(viewportId)
  if (!view) return
  view.present({ zoom: Math.min(ZOOM_MAX, Math.max(ZOOM_MIN, view.presentation().zoom * ZOOM_STEP ** steps)) })
}

/** The whole image, centred; rotation and flips stay. */
export function fitImage(viewportId: string): void {
  cellView(viewportId)?.present(WHOLE_IMAGE)
}
