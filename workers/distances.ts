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

const LEVELS = 4096

/**
 * The shape between two others, given by their distances: with a share of 0 it equals the first one, with 1 the second. It has
 * exactly so many cells, which are those with the lowest distances.
 */
export function blend(from: Float32Array, to: Float32Array, share: number, cells: number): Uint8Array<ArrayBuffer> {
  const { length } = from
  const values = new Float32Array(length)
  let [min, max] = [Infinity, -Infinity]
  for (let at = 0; at < length; at++) {
    values[at] = (1 - share) * from[at]! + share * to[at]!
    // The array rounds what it stores, and the lowest cell must not come to lie below the lowest level.
    const value = values[at]!
    if (value < min) min = value
    if (value > max) max = value
  }
  // There may be a million cells. Only those near the edge of the shape are sorted.
  const scale = max > min ? LEVELS / (max - min) : 0
  const levels = new Uint16Array(length)
  const counts = new Uint32Array(LEVELS + 1)
  for (let at = 0; at < length; at++) {
    const level = Math.floor((values[at]! - min) * scale)
    levels[at] = level
    counts[level]!++
  }
  let [edge, inner] = [0, 0]
  while (inner + counts[edge]! < cells) inner += counts[edge++]!
  const atEdge: number[] = []
  const inside = new Uint8Array(length)
  for (let at = 0; at < length; at++) {
    if (levels[at]! < edge) inside[at] = 1
    else if (levels[at] === edge) atEdge.push(at)
  }
  for (const at of atEdge.toSorted((a, b) => values[a]! - values[b]!).slice(0, cells - inner)) inside[at] = 1
  return inside
}
