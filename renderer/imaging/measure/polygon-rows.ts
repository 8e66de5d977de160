/** Finds the cells of a grid that lie in a polygon, row after row. */

/** A point on the grid, counted in cells. The centre of each cell is at whole numbers. */
export type GridPoint = readonly [across: number, down: number]

/**
 * Calls `visit` for each run of cells in a row whose centres the polygon encloses, cut off at the edge of the grid.
 * Where the polygon crosses itself, what lies within two of its loops counts as outside.
 */
export function forEachRow(
  polygon: readonly GridPoint[],
  [columns, rows]: readonly [columns: number, rows: number],
  visit: (row: number, first: number, last: number) => void,
): void {
  const heights = polygon.map(([, down]) => down)
  const top = Math.max(0, Math.ceil(Math.min(...heights)))
  const bottom = Math.min(rows - 1, Math.floor(Math.max(...heights)))
  for (let row = top; row <= bottom; row++) {
    const crossings = crossingsAt(polygon, row)
    for (let at = 0; at + 1 < crossings.length; at += 2) {
      const first = Math.max(0, Math.ceil(crossings[at]!))
      const last = Math.min(columns - 1, Math.floor(crossings[at + 1]!))
      if (first <= last) visit(row, first, last)
    }
  }
}

/** Where the polygon crosses the row, from left to right. The count is always even. */
function crossingsAt(polygon: readonly GridPoint[], row: number): number[] {
  const crossings: number[] = []
  let [x0, y0] = polygon.at(-1)!
  for (const [x1, y1] of polygon) {
    if (y0 <= row !== y1 <= row) crossings.push(x0 + ((row - y0) / (y1 - y0)) * (x1 - x0))
    ;[x0, y0] = [x1, y1]
  }
  return crossings.toSorted((a, b) => a - b)
}
