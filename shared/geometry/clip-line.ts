import type { Box } from './box.ts'
import type { Point } from './view-place.ts'

export type Line = readonly [from: Point, to: Point]

type Shares = readonly [from: number, to: number]

/** Makes `clipLine` take a line that goes on beyond both of its points. */
export const ENDLESS: Shares = [-Infinity, Infinity]

/** A line that comes no nearer to an edge than this runs along it: by computing, hardly any is quite parallel. */
const PARALLEL_PX = 1e-10

export const pointOn = ([[x1, y1], [x2, y2]]: Line, share: number): Point => [x1 + share * (x2 - x1), y1 + share * (y2 - y1)]

/** From which to which share of its way a line lies in a rectangle. Answers undefined when it passes by. */
export function sharesWithin([[x1, y1], [x2, y2]]: Line, { x, y, width, height }: Box, [from, to]: Shares = [0, 1]): Shares | undefined {
  const [dx, dy] = [x2 - x1, y2 - y1]
  let [first, last] = [from, to]
  for (const [outwards, room] of [[-dx, x1 - x], [dx, x + width - x1], [-dy, y1 - y], [dy, y + height - y1]] as const) {
    if (Math.abs(outwards) < PARALLEL_PX) {
      if (room < 0) return undefined
    } else if (outwards < 0) first = Math.max(first, room / outwards)
    else last = Math.min(last, room / outwards)
  }
  return first <= last ? [first, last] : undefined
}

/** The part of a line that lies in a rectangle whose upper left corner is 0, 0. Answers undefined when the line passes by. */
export function clipLine(line: Line, width: number, height: number, shares?: Shares): Line | undefined {
  const part = sharesWithin(line, { x: 0, y: 0, width, height }, shares)
  return part && [pointOn(line, part[0]), pointOn(line, part[1])]
}
