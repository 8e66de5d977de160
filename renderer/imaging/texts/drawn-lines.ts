/** How the lines of a drawing on screen lie from a text. All places are in px of the cell. */
import { centreOf, type Box } from '#shared/geometry/box.ts'
import { pointOn, sharesWithin, type Line } from '#shared/geometry/clip-line.ts'
import { distanceInView, distanceToLine, type Point } from '#shared/geometry/view-place.ts'

/** What is drawn, in px of the cell. */
export type Drawn = {
  readonly lines: readonly Line[]
  /** What the lines enclose. */
  readonly regions: readonly (readonly Point[])[]
}

export const lineThrough = (points: readonly Point[]): Drawn => ({ lines: points.slice(1).map((point, index) => [points[index]!, point]), regions: [] })
export const lineAround = (points: readonly Point[]): Drawn => ({ lines: points.map((point, index) => [points.at(index - 1)!, point]), regions: [points] })

const lengthOf = ([from, to]: Line) => distanceInView(from, to)
export const totalOf = (lines: readonly Line[]) => lines.reduce((sum, line) => sum + lengthOf(line), 0)

/** Nobody notices the rest of a line that is shorter. */
const LEAST_PX = 12

/** What can be seen of lines in the cell, on which panels lie. */
export function linesInSight(lines: readonly Line[], cell: Box, panels: readonly Box[]): readonly Line[] {
  const seen = lines.flatMap((line) => {
    const part = sharesWithin(line, cell)
    let parts = part ? [part] : []
    for (const panel of panels) {
      const [from, to] = sharesWithin(line, panel) ?? [1, 1]
      parts = parts.flatMap(([start, end]) => [[start, Math.min(end, from)], [Math.max(start, to), end]] as const).filter(([start, end]) => start < end)
    }
    return parts.map(([start, end]): Line => [pointOn(line, start), pointOn(line, end)])
  })
  return totalOf(seen) < Math.min(LEAST_PX, totalOf(lines)) ? [] : seen
}

const nearestIn = ([x, y]: Point, box: Box): Point => [Math.max(box.x, Math.min(x, box.x + box.width)), Math.max(box.y, Math.min(y, box.y + box.height))]

function distanceToBox(place: Point, box: Box): number {
  const x = place[0]
  const y = place[1]
  return Math.sqrt(Math.max(box.x - x, 0, x - box.x - box.width) ** 2 + Math.max(box.y - y, 0, y - box.y - box.height) ** 2)
}

/** How far lines are from a box, and 0 where one goes through it. The caller need not know exactly what is more than `enough`. */
export function distanceTo(lines: readonly Line[], box: Box, enough = Infinity): number {
  const left = box.x
  const top = box.y
  const right = left + box.width
  const bottom = top + box.height
  let least = enough
  for (const line of lines) {
    const from = line[0]
    const to = line[1]
    // This is asked for all lines at very many places, and most of them are far away.
    if (Math.min(from[0], to[0]) - right >= least || left - Math.max(from[0], to[0]) >= least) continue
    if (Math.min(from[1], to[1]) - bottom >= least || top - Math.max(from[1], to[1]) >= least) continue
    if (sharesWithin(line, box)) return 0
    least = Math.min(
      least, distanceToBox(from, box), distanceToBox(to, box), distanceToLine([left, top], from, to),
      distanceToLine([right, top], from, to), distanceToLine([left, bottom], from, to), distanceToLine([right, bottom], from, to),
    )
  }
  return least
}

const SHARES = Array.from({ length: 17 }, (_, step) => step / 16)

/** The shortest way from a text to its drawing, or one that is hardly longer. */
export function wayTo(lines: readonly Line[], text: Box): Line {
  const distance = distanceTo(lines, text)
  const nearest = lines.find((line) => distanceTo([line], text) === distance)!
  const costOf = ([from, to]: Line) => distanceInView(from, to) + distanceInView(centreOf(text), to) / 10
  return SHARES.map((share): Line => [nearestIn(pointOn(nearest, share), text), pointOn(nearest, share)]).reduce((best, way) => (costOf(way) < costOf(best) ? way : best))
}

const sideOf = (place: Point, [from, to]: Line) => Math.sign((to[0] - from[0]) * (place[1] - from[1]) - (to[1] - from[1]) * (place[0] - from[0]))

export const areCrossing = (one: Line, other: Line): boolean =>
  sideOf(one[0], other) !== sideOf(one[1], other) && sideOf(other[0], one) !== sideOf(other[1], one)

/** Counts the crossings to the left as `crossingsAt` does, without a list of them, since this is asked for very many places. */
export function surrounds(region: readonly Point[], [x, y]: Point): boolean {
  let isInside = false
  let from = region.at(-1)!
  for (const to of region) {
    if (from[1] <= y !== to[1] <= y && from[0] + ((y - from[1]) / (to[1] - from[1])) * (to[0] - from[0]) < x) isInside = !isInside
    from = to
  }
  return isInside
}
