import type { Point } from './view-place.ts'

export type Line = readonly [from: Point, to: Point]

type Shares = readonly [from: number, to: number]

/** Makes `clipLine` take a line that goes on beyond both of its points. */
export const ENDLESS: Shares = [-Infinity, Infinity]

/** A line that comes no nearer to an edge than this runs along it: by computing, hardly any is quite parallel. */
const PARALLEL_PX = 1e-10

/** The part of a line that lies in a rectangle whose upper left corner is 0, 0. Answers undefined when the line passes by. */
export function clipLine([[x1, y1], [x2, y2]]: Line, width: number, height: number, [from, to]: Shares = [0, 1]): Line | undefined {
  const [dx, dy] = [x2 - x1, y2 - y1]
  let [first, last] = [from, to]
  for (const [outwards, room] of [[-dx, x1], [dx, width - x1], [-dy, y1], [dy, height - y1]] as const) {
    if (Math.abs(outwards) < PARALLEL_PX) {
      if (room < 0) return undefined
    } else if (outwards < 0) first = Math.max(first, room / outwards)
    else last = Math.min(last, room / outwards)
  }
  const at = (share: number): Point => [x1 + share * dx, y1 + share * dy]
  return first <= last ? [at(first), at(last)] : undefined
}
