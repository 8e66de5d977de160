/** Changes window, zoom and orientation of a cell when the user presses a button. */
import type { VoiWindow } from '#shared/windows/window-records.ts'
import { cellView, flipped, rangeFromWindow, rotatedBy, WHOLE_IMAGE, ZOOM_MAX, ZOOM_MIN } from '../../imaging/index.ts'

export function zoomBy(viewportId: string, factor: number): void {
  const view = cellView(viewportId)
  view?.present({ zoom: Math.min(ZOOM_MAX, Math.max(ZOOM_MIN, view.presentation().zoom * factor)) })
}

/** Shows the whole image in the middle of the cell. Rotation and flips stay. */
export function fitImage(viewportId: string): void {
  cellView(viewportId)?.present(WHOLE_IMAGE)
}

/** Rotates the image clockwise by 90 degrees. */
export function turnImage(viewportId: string): void {
  const view = cellView(viewportId)
  view?.present(rotatedBy(view.presentation(), 90))
}

export function flipImage(viewportId: string, axis: 'horizontal' | 'vertical'): void {
  const view = cellView(viewportId)
  view?.present(flipped(view.presentation(), axis))
}

export function invertImage(viewportId: string): void {
  const view = cellView(viewportId)
  view?.present({ inverted: !view.presentation().inverted })
}

/** Shows the image as it is stored, neither rotated nor mirrored nor inverted. */
export function standImageUp(viewportId: string): void {
  cellView(viewportId)?.present({ rotation: 0, mirrored: false, inverted: false })
}

/** A window without a width, as an emptied field gives it, leaves the image as it is. */
export function applyViewportVOI(viewportId: string, voi: VoiWindow): void {
  if (Number.isFinite(voi.wl) && voi.ww > 0) cellView(viewportId)?.present({ range: rangeFromWindow(voi) })
}
