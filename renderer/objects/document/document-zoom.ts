export const DOCUMENT_ZOOM_MIN = 0.25
export const DOCUMENT_ZOOM_MAX = 4
const DOCUMENT_ZOOM_STEP = 1.25

/** Zooms one step in for a direction above zero, and otherwise one step out. */
export function stepDocumentZoom(scale: number, direction: number): number {
  const next = direction > 0 ? scale * DOCUMENT_ZOOM_STEP : scale / DOCUMENT_ZOOM_STEP
  return Math.min(DOCUMENT_ZOOM_MAX, Math.max(DOCUMENT_ZOOM_MIN, next))
}
