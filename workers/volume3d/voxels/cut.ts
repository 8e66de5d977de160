/** A freehand cut takes away all voxels that are seen inside a loop, however deep they lie. */
import { crossingsAt } from '#shared/geometry/polygon.ts'
import type { ViewCamera } from '#shared/geometry/view-camera.ts'
import { placeOnView, type Point, type Size } from '#shared/geometry/view-place.ts'
import { pointAt, pointFrom, type VolumeGrid } from '#shared/geometry/volume-grid.ts'
import type { Vector3 } from '#shared/geometry/vectors.ts'
import type { Cut, Outline } from '../messages.ts'
import { gridOfBlocks } from './blocks.ts'
import type { VoxelStore } from './voxel-store.ts'

type OutlineMask = {
  readonly width: number
  readonly height: number
  /** One byte for each pixel, row after row: 1 inside the outline, 0 outside of it. */
  readonly pixels: Uint8Array
  /** No pixel further left, right, up or down is inside. */
  readonly edges: readonly [left: number, right: number, top: number, bottom: number]
}

/** A pixel is inside if its middle is, by the even-odd rule. */
export function maskOf(outline: Outline, width: number, height: number): OutlineMask {
  const pixels = new Uint8Array(width * height)
  for (let row = 0; row < height; row++) {
    const crossings = crossingsAt(outline, row + 0.5)
    for (let pair = 0; pair + 1 < crossings.length; pair += 2) {
      const [from, to] = [Math.ceil(crossings[pair]! - 0.5), Math.ceil(crossings[pair + 1]! - 0.5)]
      if (to > 0 && from < width) pixels.fill(1, row * width + Math.max(0, from), row * width + Math.min(width, to))
    }
  }
  const [xs, ys] = [outline.map(([x]) => x), outline.map(([, y]) => y)]
  return { width, height, pixels, edges: [Math.min(...xs), Math.max(...xs), Math.min(...ys), Math.max(...ys)] }
}

/** Whether all of a line from one number to another lies beyond these two edges. */
const isBeyond = (from: number, to: number, low: number, high: number) => (from < low && to < low) || (from > high && to > high)

/** The point of the view at which the first voxel is seen, and the steps from there to the next column, row and slice. */
function onView(grid: VolumeGrid, eye: ViewCamera, size: Size, seen: VolumeGrid) {
  const placeOf = (voxel: Vector3) => placeOnView(eye, size, pointFrom(grid, seen, pointAt(grid, voxel)))
  const start = placeOf([0, 0, 0])
  const stepTo = (voxel: Vector3): Point => {
    const [x, y] = placeOf(voxel)
    return [x - start[0], y - start[1]]
  }
  return { start, column: stepTo([1, 0, 0]), row: stepTo([0, 1, 0]), slice: stepTo([0, 0, 1]) }
}

/**
 * Calls `take` with the place of each voxel that is seen inside the loop, and yields for each slice the sum of what that answers. The
 * loop may have been drawn on another volume of the series, which is then `seen`.
 */
function* insideLoop(
  grid: VolumeGrid,
  { pixels, width, height, edges: [left, right, top, bottom] }: OutlineMask,
  eye: ViewCamera,
  seen: VolumeGrid,
  take: (at: number) => 0 | 1,
): Generator<number> {
  const { columns, rows, slices } = grid
  const { start, column, row, slice } = onView(grid, eye, { width, height }, seen)
  for (let k = 0, at = 0; k < slices; k++) {
    let count = 0
    for (let j = 0; j < rows; j++) {
      let x = start[0] + k * slice[0] + j * row[0]
      let y = start[1] + k * slice[1] + j * row[1]
      if (isBeyond(x, x + columns * column[0], left - 1, right + 1) || isBeyond(y, y + columns * column[1], top - 1, bottom + 1)) {
        at += columns
        continue
      }
      for (let i = 0; i < columns; i++, at++, x += column[0], y += column[1]) {
        if (x < 0 || y < 0 || x >= width || y >= height || pixels[(y | 0) * width + (x | 0)] === 0) continue
        count += take(at)
      }
    }
    yield count
  }
}

/** Marks the voxels in `removed` with 1. Yields for each slice how many were newly marked. */
export const cutting = (removed: Uint8Array, grid: VolumeGrid, mask: OutlineMask, eye: ViewCamera, seen = grid): Generator<number> =>
  insideLoop(grid, mask, eye, seen, (at) => {
    if (removed[at] === 1) return 0
    removed[at] = 1
    return 1
  })

/** Whether the cut would take away a voxel with more than this value. */
export function takesTissue({ grid, voxels, removed }: VoxelStore, { outline, eye, width, height, grid: seen }: Cut, above: number): boolean {
  const isTaken = (at: number) => (voxels[at]! > above && removed?.[at] !== 1 ? 1 : 0)
  for (const count of insideLoop(grid, maskOf(outline, width, height), eye, seen, isTaken)) if (count > 0) return true
  return false
}

/** Marks the blocks of the volume that the cuts take away. This is done in a moment, and nearly right. */
export function cutBlocks(grid: VolumeGrid, cuts: readonly Cut[]): Uint8Array {
  const blocks = gridOfBlocks(grid)
  const removed = new Uint8Array(blocks.columns * blocks.rows * blocks.slices)
  for (const { outline, eye, width, height, grid: seen } of cuts) {
    for (const _ of cutting(removed, blocks, maskOf(outline, width, height), eye, seen)) continue
  }
  return removed
}
