/** Finds the place for a tooltip: as near to its control as it can lie without covering another one of the same bar. */
import type { Point, Size } from '#shared/geometry/view-place.ts'

export type Box = Pick<DOMRect, 'left' | 'top' | 'right' | 'bottom'>

type Places = {
  readonly tip: Size
  readonly control: Box
  /** The other controls of the bar or panel. They must stay in sight. */
  readonly neighbours: readonly Box[]
  /** The controls elsewhere. They should stay in sight, too. */
  readonly others: readonly Box[]
  readonly page: Size
}

/** Between the tooltip and its control, and between it and the edge of the window. */
const NEAREST_PX = 6
/** Far enough to leave a wide panel. */
const FARTHEST_PX = 400
const STEP_PX = 4
/** To leave a control elsewhere in sight, the tooltip goes this much further away. */
const DETOUR_PX = 60

/** Pushes a stretch of this length into the window. */
const inside = (start: number, length: number, room: number) => Math.max(NEAREST_PX, Math.min(start, room - length - NEAREST_PX))

/** The area that two boxes share. */
const shared = (a: Box, b: Box) =>
  Math.max(0, Math.min(a.right, b.right) - Math.max(a.left, b.left)) * Math.max(0, Math.min(a.bottom, b.bottom) - Math.max(a.top, b.top))

/**
 * The places on all four sides, below the control first. `share` says whether the tooltip begins, has its middle or ends
 * where the control does.
 */
function placesAround(control: Box, { width, height }: Size, page: Size, share: number, away: number): Point[] {
  const left = inside(control.left + (control.right - control.left - width) * share, width, page.width)
  const top = inside(control.top + (control.bottom - control.top - height) * share, height, page.height)
  const places = [[left, control.bottom + away], [left, control.top - away - height], [control.right + away, top], [control.left - away - width, top]] as const
  // Between two pixels the text would be blurred.
  return places.map(([x, y]) => [Math.round(x), Math.round(y)])
}

/** The corner of the tooltip. Where it covers a neighbour wherever it lies, it covers as little as it can. */
export function tooltipPlace({ tip, control, neighbours, others, page }: Places): Point {
  let best: { readonly place: Point; readonly covered: number; readonly away: number } = { place: [0, 0], covered: Infinity, away: Infinity }
  for (let step = NEAREST_PX; step < FARTHEST_PX; step += STEP_PX) {
    for (const [x, y] of [0.5, 0, 1].flatMap((share) => placesAround(control, tip, page, share, step))) {
      if (x < 0 || y < 0 || x + tip.width > page.width || y + tip.height > page.height) continue
      const box = { left: x, top: y, right: x + tip.width, bottom: y + tip.height }
      const covered = neighbours.reduce((sum, neighbour) => sum + shared(box, neighbour), 0)
      const away = step + (others.some((other) => shared(box, other) > 0) ? DETOUR_PX : 0)
      if (covered < best.covered || (covered === best.covered && away < best.away)) best = { place: [x, y], covered, away }
    }
    if (best.covered === 0 && best.away <= step) break
  }
  return best.place
}
