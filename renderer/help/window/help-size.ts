/** Computes how large the help may be. It always stands in the middle of the window, with a margin around it. */

export type HelpSize = { readonly w: number; readonly h: number }

const HELP_MIN_W = 560
const HELP_MIN_H = 360
/** How much smaller than the page the help must stay, in px: its left and right margins together, or those above and below. */
const HELP_VIEWPORT_MARGIN = 32
const DEFAULT_W = 896
const DEFAULT_H = 720

const within = (value: number, least: number, room: number) =>
  Math.round(Math.min(Math.max(least, room - HELP_VIEWPORT_MARGIN), Math.max(least, value)))

export const clampHelpSize = ({ w, h }: HelpSize, windowWidth: number, windowHeight: number): HelpSize => ({
  w: within(w, HELP_MIN_W, windowWidth),
  h: within(h, HELP_MIN_H, windowHeight),
})

export const defaultHelpSize = (windowWidth: number, windowHeight: number) =>
  clampHelpSize({ w: DEFAULT_W, h: Math.min(DEFAULT_H, windowHeight * 0.9) }, windowWidth, windowHeight)

export const RESIZE_HANDLES = ['e', 'w', 's', 'n', 'se', 'nw', 'ne', 'sw'] as const
export type ResizeEdge = (typeof RESIZE_HANDLES)[number]

/**
 * Moving one edge changes the size by twice the distance. As the help stays in the middle, it grows on both sides, and
 * so the edge follows the pointer.
 */
export function resizeHelpSize(start: HelpSize, edge: ResizeEdge, dx: number, dy: number, windowWidth: number, windowHeight: number): HelpSize {
  const outwards = (forwards: string, backwards: string) => (edge.includes(forwards) ? 1 : edge.includes(backwards) ? -1 : 0)
  return clampHelpSize({ w: start.w + 2 * outwards('e', 'w') * dx, h: start.h + 2 * outwards('s', 'n') * dy }, windowWidth, windowHeight)
}
