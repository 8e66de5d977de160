/**
 * Computes the size and place of the panel, the 3-D view and the explanations, which all float in the upper right
 * corner of a cell.
 */

/** The distance from the upper edge of the cell, and from the bars at its lower edge. */
export const CELL_FLOAT_INSET_PX = 8
/** The distance from the right edge of the cell, where the slider for the slices is. */
export const CELL_FLOAT_RIGHT_INSET_PX = 28

const WIDTH_PX = 300
const SMALL_WIDTH_PX = 220
const LEAST_WIDTH_PX = 180
export const LEAST_HEIGHT_PX = 160
/** The height that stays free at the lower edge of a cell without bars. */
const USUAL_BARS_PX = 56
const USUAL_WINDOW_PX = 1080
const [LEAST_SCALE, MOST_SCALE] = [0.85, 1.05]

/** The height at the lower edge of the cell that must stay free. */
export function measureBottomBarsClearance(cell: Element): number {
  const bars = cell.querySelector('[data-qa="viewport-bottom-bars"]')
  return bars?.clientHeight ? cell.getBoundingClientRect().bottom - bars.getBoundingClientRect().top + CELL_FLOAT_INSET_PX : USUAL_BARS_PX
}

/** The place of a box with `position: fixed`. */
export function cellTopRightFixedStyle(cell: Element): { readonly top: number; readonly right: number; readonly maxHeight: number } {
  const { top, right, height } = cell.getBoundingClientRect()
  return {
    top: top + CELL_FLOAT_INSET_PX,
    right: window.innerWidth - right + CELL_FLOAT_RIGHT_INSET_PX,
    maxHeight: Math.max(LEAST_HEIGHT_PX, height - CELL_FLOAT_INSET_PX - measureBottomBarsClearance(cell)),
  }
}

export function volumePanelWidthForCell(cellWidth: number): number {
  const usable = cellWidth - CELL_FLOAT_INSET_PX - CELL_FLOAT_RIGHT_INSET_PX
  return usable < SMALL_WIDTH_PX ? Math.max(LEAST_WIDTH_PX, usable) : Math.min(WIDTH_PX, usable)
}

/** In a low window the whole panel is drawn smaller, so that more of it is in sight. */
export const volumePanelUiScaleForWindow = (windowHeight: number): number =>
  windowHeight > 0 && Number.isFinite(windowHeight) ? Math.min(MOST_SCALE, Math.max(LEAST_SCALE, windowHeight / USUAL_WINDOW_PX)) : 1

/** Browsers before version 128 tell false places of what is drawn smaller: a slider would jump away from the pointer. */
export const volumePanelUiScale = (): number => ('currentCSSZoom' in document.body ? volumePanelUiScaleForWindow(window.innerHeight) : 1)

export function findScrollParent(element: Element): HTMLElement | null {
  let parent = element.parentElement
  while (parent && !['auto', 'scroll', 'overlay'].includes(getComputedStyle(parent).overflowY)) parent = parent.parentElement
  return parent
}
