/**
 * Measures for each cell of a plane how far it lies from the border of the shape that is marked with 1. Counted in
 * cells, and below 0 for cells inside the shape.
 */
export function distancesOf(inside: Uint8Array, width: number, height: number): Float32Array {
  // The plane gets a frame of one cell, so that no cell lacks a neighbour.
  const line = width + 2
  const far = width + height + 2
  const framed = new Uint8Array(line * (height + 2))
  for (let row = 0; row < height; row++) framed.set(inside.subarray(row * width, (row + 1) * width), (row + 1) * line + 1)
  const away = new Float32Array(framed.length).fill(far)
  for (let row = 1; row <= height; row++) {
    for (let at = row * line + 1, end = at + width; at < end; at++) {
      if (framed[at] === 0) continue
      let isBorder = false
      for (let above = at - line; above <= at + line; above += line) {
        for (let near = above - 1; near <= above + 1; near++) {
          if (framed[near] === 1) continue
          isBorder = true
          away[near] = 0.5
        }
      }
      if (isBorder) away[at] = 0.5
    }
  }
  const spread = (at: number, side: number) => {
    const nearest = Math.min(away[at - side]! + 1, away[at - side * line]! + 1, away[at - side * (line + 1)]! + Math.SQRT2, away[at - side * (line - 1)]! + Math.SQRT2)
    if (nearest < away[at]!) away[at] = nearest
  }
  for (let row = 1; row <= height; row++) for (let column = 1; column <= width; column++) spread(row * line + column, 1)
  for (let row = height; row >= 1; row--) for (let column = width; column >= 1; column--) spread(row * line + column, -1)
  const distances = new Float32Array(width * height)
  for (let row = 0, to = 0; row < height; row++) {
    for (let at = (row + 1) * line + 1, end = at + width; at < end; at++, to++) distances[to] = framed[at] === 1 ? -away[at]! : away[at]!
  }
  return distances
}

/**
 * The shape between two others, given by their distances: with a share of 0 it equals the first one, with 1 the second. It has
 * exactly so many cells.
 */
export function blend(from: Float32Array, to: Float32Array, share: number, cells: number): Uint8Array<ArrayBuffer> {
  return lowest(from.map((value, at) => (1 - share) * value + share * to[at]!), cells)
}

const LEVELS = 4096

/** Marks so many of the lowest values with 1. Only those near the last of them are sorted, since there may be a million. */
function lowest(values: Float32Array, count: number): Uint8Array<ArrayBuffer> {
  const marked = new Uint8Array(values.length)
  let [min, max] = [Infinity, -Infinity]
  for (const value of values) {
    if (value < min) min = value
    if (value > max) max = value
  }
  const levelOf = (value: number) => Math.floor(((value - min) / (max - min || 1)) * LEVELS)
  const counts = new Uint32Array(LEVELS + 1)
  for (const value of values) counts[levelOf(value)]!++
  let [last, below] = [0, 0]
  while (below + counts[last]! < count) below += counts[last++]!
  const highest = values.filter((value) => levelOf(value) === last).toSorted()[count - below - 1]!
  let left = count
  for (let at = 0; at < values.length; at++) {
    if (values[at]! >= highest) continue
    marked[at] = 1
    left--
  }
  for (let at = 0; left > 0; at++) {
    if (values[at] !== highest) continue
    marked[at] = 1
    left--
  }
  return marked
}
