import type { Cells } from '../region.ts'

/** Room for what the first half of the work adds around the cells, and for its neighbours. */
const MARGIN = 2

/** Notches and gaps up to two cells wide become inside. Nothing is added beyond the cells' own box. */
export function withoutGaps(cells: Cells): Cells {
  const { width, height } = cells
  const wide = width + 2 * MARGIN
  const placeOf = (row: number) => (row + MARGIN) * wide + MARGIN
  const plane = new Uint8Array(wide * (height + 2 * MARGIN))
  for (let row = 0; row < height; row++) plane.set(cells.inside.subarray(row * width, (row + 1) * width), placeOf(row))
  const closed = shrunk(shrunk(spread(spread(plane, 1), wide), 1), wide)
  const inside = new Uint8Array(width * height)
  for (let row = 0; row < height; row++) inside.set(closed.subarray(placeOf(row), placeOf(row) + width), row * width)
  return { ...cells, inside }
}

/** `step` leads from one cell to the next: along the row, or down the column. */
function spread(plane: Uint8Array, step: number): Uint8Array {
  const result = new Uint8Array(plane.length)
  for (let at = step; at < plane.length - step; at++) result[at] = plane[at - step]! | plane[at]! | plane[at + step]!
  return result
}

function shrunk(plane: Uint8Array, step: number): Uint8Array {
  const result = new Uint8Array(plane.length)
  for (let at = step; at < plane.length - step; at++) result[at] = plane[at - step]! & plane[at]! & plane[at + step]!
  return result
}
