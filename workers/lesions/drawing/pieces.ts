/** Splits a region into connected pieces, with the lines around each piece and around its holes. */
import type { Polygon } from '#shared/lesions/volume-records.ts'
import type { Region } from '../region.ts'
import { smoothRing, TOLERANCE } from './ring.ts'
import { regionOfSpans, spansOf, type Row, type Spans } from './spans.ts'

/** Lines are in pixels of the image; the centre of its first pixel is (0.5, 0.5). */
export type Piece = { readonly outer: Polygon; readonly holes: readonly Polygon[]; readonly region: Region }

/**
 * The vertical sides of all spans, each one cell high. A ring is a closed chain of them. Between two sides in different
 * columns, it runs horizontally.
 */
type Sides = {
  readonly column: Int32Array
  readonly row: Int32Array
  /**
   * For each side the next one of its ring. Rings have their inside on the right: they go up where a span begins and
   * down where it ends.
   */
  readonly next: Int32Array
  /** The index of the first side of each row. */
  readonly firstOfRow: Int32Array
}

const isEnd = (side: number, { firstOfRow, row }: Sides) => (side - firstOfRow[row[side]!]!) % 2 === 1

/**
 * The largest piece comes first. Cells that meet only at a corner belong to different pieces, so that no ring touches
 * itself. The lines may leave the region by `tolerance`, in pixels, where they need fewer points then.
 */
export function piecesOf(region: Region, tolerance = TOLERANCE): readonly Piece[] {
  const spans = spansOf(region)
  const sides = sidesOf(spans)
  const { rings, ringOf } = ringsOf(sides)
  /** The area within each ring in cells; negative for the ring around a hole. */
  const areas = rings.map((ring) => ring.reduce((sum, side) => sum + (isEnd(side, sides) ? 1 : -1) * sides.column[side]!, 0))
  const outerOf = outerRings(rings, ringOf, areas, sides)
  const lineOf = (ring: number) => smoothRing(cornersOf(rings[ring]!, sides, spans.top), Math.abs(areas[ring]!), spans.resolution, tolerance)

  const partOf = new Map<number, { readonly top: number; readonly rows: number[][]; readonly holes: number[] }>()
  spans.rows.forEach((row, index) => row.forEach((column, at) => {
    const outer = outerOf[ringOf[sides.firstOfRow[index]! + at]!]!
    const part = partOf.get(outer) ?? { top: index, rows: [], holes: [] }
    partOf.set(outer, part)
    ;(part.rows[index - part.top] ??= []).push(column)
  }))
  areas.forEach((area, ring) => area < 0 && partOf.get(outerOf[ring]!)!.holes.push(ring))
  return [...partOf]
    .toSorted(([a], [b]) => areas[b]! - areas[a]!)
    .map(([outer, { top, rows, holes }]) => ({
      outer: lineOf(outer),
      holes: holes.toSorted((a, b) => areas[a]! - areas[b]!).map(lineOf),
      region: regionOfSpans({ resolution: spans.resolution, top: spans.top + top, rows })!,
    }))
}

function sidesOf({ rows }: Spans): Sides {
  const firstOfRow = new Int32Array(rows.length + 1)
  rows.forEach((row, index) => (firstOfRow[index + 1] = firstOfRow[index]! + row.length))
  const count = firstOfRow[rows.length]!
  const sides = { firstOfRow, column: new Int32Array(count), row: new Int32Array(count), next: new Int32Array(count) }
  rows.forEach((row, index) => {
    sides.column.set(row, firstOfRow[index])
    sides.row.fill(index, firstOfRow[index], firstOfRow[index + 1])
  })
  for (let line = 0; line <= rows.length; line++) joinAt(line, rows, sides)
  return sides
}

const NO_ROW: Row = []

/** Joins the sides that meet on the line between row `line` and the row above it. */
function joinAt(line: number, rows: readonly Row[], { firstOfRow, next }: Sides): void {
  const [above, below] = [rows[line - 1] ?? NO_ROW, rows[line] ?? NO_ROW]
  let [a, b] = [0, 0]
  /** The side from which a horizontal part of a ring has started, while its other end is still to come; -1 otherwise. */
  let open = -1
  const join = (one: number, other: number) => {
    // Of the sides above the line, those where a span ends lead down to it. Of the sides below, those where a span
    // begins lead up to it.
    const comes = one >= firstOfRow[line]! ? (one - firstOfRow[line]!) % 2 === 0 : (one - firstOfRow[line - 1]!) % 2 === 1
    if (comes) next[one] = other
    else next[other] = one
  }
  const meet = (side: number) => {
    if (open < 0) open = side
    else {
      join(open, side)
      open = -1
    }
  }
  while (a < above.length || b < below.length) {
    const column = Math.min(above[a] ?? Infinity, below[b] ?? Infinity)
    const upper = above[a] === column ? firstOfRow[line - 1]! + a : -1
    const lower = below[b] === column ? firstOfRow[line]! + b : -1
    if (upper >= 0 && lower >= 0) {
      if (a % 2 === b % 2) join(upper, lower)
      // Two spans meet at a corner and must stay apart, so the span that ends here is joined before the other one begins.
      else for (const side of a % 2 === 1 ? [upper, lower] : [lower, upper]) meet(side)
    } else meet(Math.max(upper, lower))
    if (upper >= 0) a += 1
    if (lower >= 0) b += 1
  }
}

function ringsOf({ next }: Sides) {
  const ringOf = new Int32Array(next.length).fill(-1)
  const rings: number[][] = []
  for (let start = 0; start < next.length; start++) {
    if (ringOf[start] !== -1) continue
    const ring: number[] = []
    for (let side = start; ringOf[side] === -1; side = next[side]!) {
      ringOf[side] = rings.length
      ring.push(side)
    }
    rings.push(ring)
  }
  return { rings, ringOf }
}

/** For each ring the outer ring of the piece that it belongs to. */
function outerRings(rings: readonly (readonly number[])[], ringOf: Int32Array, areas: readonly number[], { column }: Sides): readonly number[] {
  const find = (ring: number): number => {
    if (areas[ring]! > 0) return ring
    // On the left of a hole ends a span of the same piece. That span begins at a ring that reaches further to the left,
    // which leads to the outer ring in the end.
    const leftmost = rings[ring]!.reduce((best, side) => (column[side]! < column[best]! ? side : best))
    return find(ringOf[leftmost - 1]!)
  }
  return rings.map((_, ring) => find(ring))
}

/**
 * The middles of all cell sides along the ring, as x and y alternating. Joining the middles instead of the corners
 * makes a slope of a stair.
 */
function cornersOf(ring: readonly number[], sides: Sides, top: number): Float64Array {
  const points: number[] = []
  ring.forEach((side, index) => {
    const [from, to] = [sides.column[side]!, sides.column[ring[(index + 1) % ring.length]!]!]
    const row = top + sides.row[side]!
    points.push(from, row + 0.5)
    const line = isEnd(side, sides) ? row + 1 : row
    const step = Math.sign(to - from)
    for (let column = from; column !== to; column += step) points.push(column + step / 2, line)
  })
  return Float64Array.from(points)
}
