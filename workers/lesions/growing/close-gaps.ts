import type { Cells } from '../region.ts'

/** Empty cells around the region: the shape first grows by two cells, and is then shrunk again. */
const MARGIN = 2

/** Fills gaps and notches of up to two cells. The region never becomes larger than its box. */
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

/** `step` is 1 for neighbours within a row and the width of the plane for neighbours within a column. */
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
