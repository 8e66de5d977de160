import type { Point } from './view-place.ts'

/** Where the outline of a polygon crosses a horizontal line, from left to right. There is always an even number of places. */
export function crossingsAt(polygon: readonly Point[], y: number): readonly number[] {
  const crossings: number[] = []
  let [x0, y0] = polygon.at(-1)!
  for (const [x1, y1] of polygon) {
    if (y0 <= y !== y1 <= y) crossings.push(x0 + ((y - y0) / (y1 - y0)) * (x1 - x0))
    ;[x0, y0] = [x1, y1]
  }
  return crossings.toSorted((a, b) => a - b)
}

/** The area within the outline of a polygon. */
export function areaWithin(polygon: readonly Point[]): number {
  const doubled = polygon.reduce((sum, [x, y], index) => {
    const [nextX, nextY] = polygon[(index + 1) % polygon.length]!
    return sum + x * nextY - nextX * y
  }, 0)
  return Math.abs(doubled) / 2
}
