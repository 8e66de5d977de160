/** Finds the place for a tooltip: as near to its control as it can lie without covering another one. */
import type { Point, Size } from '#shared/geometry/view-place.ts'

export type Box = Pick<DOMRect, 'left' | 'top' | 'right' | 'bottom'>

/** Between the tooltip and the box that it lies beside, and between it and the edge of the window. */
const GAP = 6

type Places = {
  readonly tip: Size
  /** The control, then the bars and panels that it lies in, each around the one before. */
  readonly around: readonly Box[]
  /** What should stay in sight: the other controls, and how far away in the page each of them belongs. */
  readonly others: readonly { readonly box: Box; readonly distance: number }[]
  readonly page: Size
}

const middle = (from: number, to: number, length: number) => (from + to - length) / 2

/** Pushes a stretch of this length into the window. */
const inside = (start: number, length: number, room: number) => Math.max(GAP, Math.min(start, room - length - GAP))

/** The area that two boxes share. */
const shared = (a: Box, b: Box) =>
  Math.max(0, Math.min(a.right, b.right) - Math.max(a.left, b.left)) * Math.max(0, Math.min(a.bottom, b.bottom) - Math.max(a.top, b.top))

/** How much less a control counts than one that belongs a step nearer. A neighbour is covered only where there is no other way. */
const FADING = 1000

/** The corner of the tooltip. Where it covers something wherever it lies, that is little, and far from the control. */
export function tooltipPlace({ tip, around, others, page }: Places): Point {
  const control = around[0]!
  const left = inside(middle(control.left, control.right, tip.width), tip.width, page.width)
  const top = inside(middle(control.top, control.bottom, tip.height), tip.height, page.height)
  const places = around.flatMap((box): Point[] => [
    [left, box.bottom + GAP], [left, box.top - GAP - tip.height], [box.right + GAP, top], [box.left - GAP - tip.width, top],
  ])
  let best: { readonly place: Point; readonly covered: number } = { place: [left, top], covered: Infinity }
  for (const [x, y] of places) {
    if (x < 0 || y < 0 || x + tip.width > page.width || y + tip.height > page.height) continue
    const box = { left: x, top: y, right: x + tip.width, bottom: y + tip.height }
    const covered = others.reduce((sum, other) => sum + shared(box, other.box) / FADING ** other.distance, 0)
    if (covered < best.covered) best = { place: [x, y], covered }
    if (covered === 0) break
  }
  return best.place
}
