const ECG_ZOOM_MIN = 0.02
const ECG_ZOOM_MAX = 8
const ECG_ZOOM_STEP = 1.25

type Size = { readonly width: number; readonly height: number }

const within = (zoom: number): number => Math.min(ECG_ZOOM_MAX, Math.max(ECG_ZOOM_MIN, zoom))

/** The margin allows for rounding errors at the limits. */
export const canZoomOut = (zoom: number): boolean => zoom > ECG_ZOOM_MIN + 0.001
export const canZoomIn = (zoom: number): boolean => zoom < ECG_ZOOM_MAX - 0.001

/** Zooms one step in for a direction above zero, and otherwise one step out. */
export function stepEcgZoom(zoom: number, direction: number): number {
  return within(direction > 0 ? zoom * ECG_ZOOM_STEP : zoom / ECG_ZOOM_STEP)
}

/** The zoom at which the sheet fits into the pane, together with a strip of `fixedHeight` that does not grow with the zoom. */
export function fitEcgPageZoom(sheet: Size, pane: Size, fixedHeight: number): number {
  // The pane has no size before it has been laid out.
  if (pane.width <= 0 || pane.height <= 0) return 1
  return within(Math.min(pane.width / sheet.width, (pane.height - fixedHeight) / sheet.height))
}
