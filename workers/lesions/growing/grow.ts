/** Grows a lesion from one voxel: it takes in all connected voxels whose values lie in the given range. */
import type { Voxels } from '#shared/images/voxel-type.ts'
import { withoutGaps } from './close-gaps.ts'
import { withoutHoles } from './fill-holes.ts'
import { withoutNoiseAtEnds } from './noise-at-ends.ts'
import { cellsOf, regionOf, type Cells, type Region } from '../region.ts'
import { sample } from '../body/sample.ts'

export type GrowRequest = {
  /** The voxels of a box, slice after slice. The lesion cannot grow beyond this box. */
  readonly voxels: Voxels
  readonly size: readonly [columns: number, rows: number, slices: number]
  /** Where the box begins on the image, and how large the image is. */
  readonly corner: readonly [column: number, row: number]
  readonly image: readonly [columns: number, rows: number]
  /** Where growing starts, counted from the box's first voxel. It may lie outside of the box. */
  readonly seed: readonly [column: number, row: number, slice: number]
  /** The range of values, both ends included. */
  readonly low: number
  readonly high: number
  /** What other lesions already cover on each slice. The lesion does not grow there. */
  readonly taken: readonly (readonly Region[])[]
  readonly mostVoxels: number
}

export type GrowRefusal = 'seedOutsideBox' | 'seedInOtherLesion' | 'seedOutOfRange' | 'leaked' | 'nothingFound'
type Grown =
  | { readonly ok: true; readonly regions: readonly (Region | undefined)[] }
  | { readonly ok: false; readonly reason: GrowRefusal }

const FREE = 1
const GROWN = 2
const TAKEN = 3

export function grow({ voxels, size, corner, image, seed, low, high, taken, mostVoxels }: GrowRequest): Grown {
  const refused = (reason: GrowRefusal): Grown => ({ ok: false, reason })
  const [columns, rows, slices] = size
  if (seed.some((index, axis) => !(index >= 0 && index < size[axis]!))) return refused('seedOutsideBox')

  const cellsOfSlice = columns * rows
  const state = new Uint8Array(cellsOfSlice * slices)
  for (let at = 0; at < state.length; at++) if (voxels[at]! >= low && voxels[at]! <= high) state[at] = FREE
  for (const [slice, regions] of taken.entries()) {
    const plane = state.subarray(slice * cellsOfSlice, (slice + 1) * cellsOfSlice)
    const grid = { x: corner[0], y: corner[1], width: columns, height: rows, step: 1 }
    for (const region of regions) for (const [at, isCovered] of sample(region, grid).entries()) if (isCovered) plane[at] = TAKEN
  }
  const start = (seed[2] * rows + seed[1]) * columns + seed[0]
  if (state[start] === TAKEN) return refused('seedInOtherLesion')
  if (state[start] !== FREE) return refused('seedOutOfRange')
  if (!flood(state, size, start, mostVoxels)) return refused('leaked')

  const found: (Region | undefined)[] = []
  for (let slice = 0; slice < slices; slice++) {
    const plane = state.subarray(slice * cellsOfSlice, (slice + 1) * cellsOfSlice)
    const inside = plane.map((cell) => (cell === GROWN ? 1 : 0))
    const region = regionOf({ x: corner[0], y: corner[1], width: columns, height: rows, resolution: 1, inside })
    // A region that reaches the edge of the image has leaked: surroundings go on beyond the edge, a lesion does not.
    if (region && (region.x === 0 || region.y === 0 || region.x + region.width === image[0] || region.y + region.height === image[1])) {
      return refused('leaked')
    }
    found.push(region)
  }
  const regions = withoutNoiseAtEnds(found, seed[2]).map((region, slice) => {
    const others = taken[slice] ?? []
    return region && regionOf(without(withoutGaps(without(withoutHoles(cellsOf(region)), others)), others))
  })
  return regions.some(Boolean) ? { ok: true, regions } : refused('nothingFound')
}

/** A cell belongs to another lesion if that one covers its middle. */
function without(cells: Cells, regions: readonly Region[]): Cells {
  const inside = cells.inside.slice()
  for (const region of regions) {
    for (const [at, isCovered] of sample(region, { ...cells, step: 1 }).entries()) if (isCovered) inside[at] = 0
  }
  return { ...cells, inside }
}

/**
 * Marks the start and all free voxels connected with it as grown. Answers false if there are more than `most`. Whole
 * rows of voxels are marked at once, and from their neighbouring rows only the first voxel of each free stretch is kept
 * for later.
 */
function flood(state: Uint8Array, [columns, rows, slices]: GrowRequest['size'], start: number, most: number): boolean {
  const open = [start]
  const seedsAlong = (from: number, to: number) => {
    for (let at = from; at < to; at++) if (state[at] === FREE && (at === from || state[at - 1] !== FREE)) open.push(at)
  }
  const cellsOfSlice = columns * rows
  let count = 0
  for (let at = open.pop(); at !== undefined; at = open.pop()) {
    if (state[at] !== FREE) continue
    const row = Math.floor(at / columns)
    let from = at
    while (from > row * columns && state[from - 1] === FREE) from--
    let to = at + 1
    while (to < (row + 1) * columns && state[to] === FREE) to++
    state.fill(GROWN, from, to)
    count += to - from
    if (count > most) return false
    if (row % rows > 0) seedsAlong(from - columns, to - columns)
    if (row % rows < rows - 1) seedsAlong(from + columns, to + columns)
    if (row >= rows) seedsAlong(from - cellsOfSlice, to - cellsOfSlice)
    if (row < rows * (slices - 1)) seedsAlong(from + cellsOfSlice, to + cellsOfSlice)
  }
  return true
}
