/** Finds the cells of a grid that lie in a polygon, row after row. */

import { crossingsAt } from '#shared/geometry/polygon.ts'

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
