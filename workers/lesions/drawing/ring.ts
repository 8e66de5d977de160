/** Makes a smooth line of the stairs that run along the cells of a region. */
import { areaWithin } from '#shared/geometry/polygon.ts'
import type { Point2, Polygon } from '#shared/lesions/volume-records.ts'

/** Each pass rounds the corners a little more. After four of them, steps of one or two cells are gone. */
const PASSES = 4

/** Points are left out if the line moves by no more than this, in pixels. */
export const TOLERANCE = 0.05

const DECIMALS = 3

/**
 * `points` is a closed line as x and y alternating, in cells. Smoothing and leaving out points make a line shrink, by
 * up to a fifth of the area of a small lesion. So after each step the line is widened until it encloses the area of the
 * cells again.
 */
export function smoothRing(points: Float64Array, area: number, resolution: number, tolerance: number): Polygon {
  let ring = points
  for (let pass = 0; pass < PASSES; pass++) ring = letOut(softened(ring), area)
  ring = thinned(ring, tolerance * resolution)
  for (let pass = 0; pass < 3; pass++) ring = letOut(ring, area)
  return polygonOf(ring, resolution)
}

/** The line moved outwards until it encloses so many more pixels, or inwards if they are below 0. For an organ that takes finer steps. */
export const widened = (polygon: Polygon, pixels: number): Polygon =>
  polygonOf(letOut(Float64Array.from(polygon.flat()), areaWithin(polygon) + pixels), 1, DECIMALS + 1)

/** The line with fewer points, which may lie so many pixels away from it. */
export const rougher = (polygon: Polygon, tolerance: number): Polygon =>
  polygonOf(letOut(thinned(Float64Array.from(polygon.flat()), tolerance), areaWithin(polygon)), 1)

function polygonOf(ring: Float64Array, resolution: number, decimals = DECIMALS): Polygon {
  const rounded = (value: number) => Math.round((value / resolution) * 10 ** decimals) / 10 ** decimals
  return Array.from({ length: ring.length / 2 }, (_, at): Point2 => [rounded(ring[2 * at]!), rounded(ring[2 * at + 1]!)])
}

function softened(ring: Float64Array): Float64Array {
  const { length } = ring
  const soft = new Float64Array(length)
  for (let at = 0; at < length; at++) {
    soft[at] = (ring[at < 2 ? at + length - 2 : at - 2]! + 2 * ring[at]! + ring[at + 2 < length ? at + 2 : at + 2 - length]!) / 4
  }
  return soft
}

/** Moves each side of the ring outwards, or inwards, until the ring encloses the wanted area. */
function letOut(ring: Float64Array, wanted: number): Float64Array {
  const { length } = ring
  const [acrossOf, downOf] = [new Float64Array(length / 2), new Float64Array(length / 2)]
  let [twice, around] = [0, 0]
  for (let at = 0; at < length; at += 2) {
    const to = at + 2 < length ? at + 2 : 0
    const [x, y] = [ring[at]!, ring[at + 1]!]
    const [dx, dy] = [ring[to]! - x, ring[to + 1]! - y]
    const side = Math.sqrt(dx * dx + dy * dy)
    twice += x * dy - y * dx
    around += side
    acrossOf[at / 2] = side && dy / side
    downOf[at / 2] = side && -dx / side
  }
  const width = ((wanted - Math.abs(twice) / 2) / around) * Math.sign(twice)
  const moved = new Float64Array(length)
  for (let at = 0, before = length / 2 - 1; at < length / 2; before = at++) {
    const [across, down] = [acrossOf[at]! + acrossOf[before]!, downOf[at]! + downOf[before]!]
    // A corner is moved no further than a right angle needs. Thin tips would grow thorns otherwise.
    const by = width / Math.max(1, (across * across + down * down) / 2)
    moved[2 * at] = ring[2 * at]! + by * across
    moved[2 * at + 1] = ring[2 * at + 1]! + by * down
  }
  return moved
}

/** Leaves out points without which the line hardly changes, by the Douglas-Peucker method. */
function thinned(ring: Float64Array, tolerance: number): Float64Array {
  const count = ring.length / 2
  if (count <= 8) return ring
  const opposite = farthest(ring, 0, count).at
  const keeps = new Uint8Array(count)
  keeps[0] = keeps[opposite] = 1
  const ranges = [0, opposite, opposite, count]
  while (ranges.length > 0) {
    const [to, from] = [ranges.pop()!, ranges.pop()!]
    const { at, away } = farthest(ring, from, to)
    if (away <= tolerance) continue
    keeps[at] = 1
    ranges.push(from, at, at, to)
  }
  const kept = ring.filter((_, at) => keeps[at >> 1] === 1)
  return kept.length >= 6 ? kept : ring
}

/**
 * The point between `from` and `to` that lies farthest from the line through them. If both are the same point,
 * distances are measured from it.
 */
function farthest(ring: Float64Array, from: number, to: number): { readonly at: number; readonly away: number } {
  const [x, y] = [ring[2 * from]!, ring[2 * from + 1]!]
  const end = (2 * to) % ring.length
  const [dx, dy] = [ring[end]! - x, ring[end + 1]! - y]
  const length = Math.hypot(dx, dy)
  let [at, most] = [from, -1]
  for (let point = from + 1; point < to; point++) {
    const [px, py] = [ring[2 * point]! - x, ring[2 * point + 1]! - y]
    const away = length > 0 ? Math.abs(dx * py - dy * px) : px * px + py * py
    if (away > most) {
      at = point
      most = away
    }
  }
  return { at, away: length > 0 ? most / length : Math.sqrt(Math.max(0, most)) }
}
