/** Finds the place for a tooltip: as near to its control as it can lie without covering another one of the same bar. */
import type { Point, Size } from '#shared/geometry/view-place.ts'

export type Box = Pick<DOMRect, 'left' | 'top' | 'right' | 'bottom'>

/** Between the tooltip and the box that it lies beside, and between it and the edge of the window. */
const GAP = 6

type Places = {
  readonly tip: Size
  /** The control, then the bars and panels that it lies in, each around the one before. */
  readonly around: readonly Box[]
  /** What must stay in sight: the other controls of the bar or panel. */
  readonly neighbours: readonly Box[]
  readonly page: Size
}

/** Pushes a stretch of this length into the window. */
const inside = (start: number, length: number, room: number) => Math.max(GAP, Math.min(start, room - length - GAP))

/** The area that two boxes share. */
const shared = (a: Box, b: Box) =>
  Math.max(0, Math.min(a.right, b.right) - Math.max(a.left, b.left)) * Math.max(0, Math.min(a.bottom, b.bottom) - Math.max(a.top, b.top))

const distance = (a: Box, b: Box) =>
  Math.hypot(Math.max(0, a.left - b.right, b.left - a.right), Math.max(0, a.top - b.bottom, b.top - a.bottom))

/**
 * All places beside one of the boxes, below it first. `share` says whether the tooltip begins, has its middle or ends where
 * the control does.
 */
function placesBeside(boxes: readonly Box[], { width, height }: Size, page: Size, share: number): Point[] {
  const control = boxes[0]!
  const left = inside(control.left + (control.right - control.left - width) * share, width, page.width)
  const top = inside(control.top + (control.bottom - control.top - height) * share, height, page.height)
  return boxes.flatMap((box): Point[] => [[left, box.bottom + GAP], [left, box.top - GAP - height], [box.right + GAP, top], [box.left - GAP - width, top]])
}

/** The corner of the tooltip. Where it covers something wherever it lies, it covers as little as it can. */
export function tooltipPlace({ tip, around, neighbours, page }: Places): Point {
  const control = around[0]!
  const places = [0.5, 0, 1].flatMap((share) => placesBeside(around, tip, page, share))
  let best: { readonly place: Point; readonly covered: number; readonly away: number } = { place: [0, 0], covered: Infinity, away: Infinity }
  for (const [x, y] of places) {
    if (x < 0 || y < 0 || x + tip.width > page.width || y + tip.height > page.height) continue
    const box = { left: x, top: y, right: x + tip.width, bottom: y + tip.height }
    const covered = [control, ...neighbours].reduce((sum, other) => sum + shared(box, other), 0)
    const away = distance(box, control)
    if (covered < best.covered || (covered === best.covered && away < best.away)) best = { place: [x, y], covered, away }
  }
  return best.place
}
