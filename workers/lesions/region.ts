/**
 * The part of an image that a lesion covers. It is kept as run lengths, in the form in which it is stored: that is
 * small enough for a long undo history, and saving changes nothing. To change or measure a region, take its cells.
 */
import type { BrushMaskRle, Polygon } from '#shared/lesions/volume-records.ts'

export type Region = BrushMaskRle & {
  /**
   * The closed lines that the user has drawn around the region. Absent once anything but a further line beside them has changed it.
   * Each change makes a new region, so no change has to remove them.
   */
  readonly lines?: readonly Polygon[]
}
export type Resolution = NonNullable<BrushMaskRle['resolution']>

/** A rectangle of the image in which each pixel is divided into `resolution` x `resolution` cells. */
export type Cells = {
  /** The position of the first cell, counted in cells from the corner of the image. */
  readonly x: number
  readonly y: number
  readonly width: number
  readonly height: number
  readonly resolution: Resolution
  /** One byte for each cell, row after row: 1 inside the region, 0 outside of it. */
  readonly inside: Uint8Array
}

/** The resolution of everything that is drawn by hand. */
export const FINE: Resolution = 8

export function cellsOf({ x, y, width, height, resolution = 1, runs, startsWithOne }: Region): Cells {
  const inside = new Uint8Array(width * height)
  let at = 0
  let isInside = startsWithOne === true
  for (const run of runs) {
    if (isInside) inside.fill(1, at, at + run)
    at += run
    isInside = !isInside
  }
  return { x, y, width, height, resolution, inside }
}

/** Makes a region of the cells that are inside. Answers undefined if there are none. */
export function regionOf(cells: Cells): Region | undefined {
  const box = boxOf(cells)
  if (!box) return undefined
  const { left, top, width, height } = box
  const runs: number[] = []
  let value = cells.inside[top * cells.width + left]
  const startsWithOne = value === 1
  let run = 0
  for (let row = top; row < top + height; row++) {
    const start = row * cells.width + left
    for (let at = start; at < start + width; at++) {
      if (cells.inside[at] !== value) {
        runs.push(run)
        value = cells.inside[at]
        run = 0
      }
      run += 1
    }
  }
  runs.push(run)
  return { x: cells.x + left, y: cells.y + top, width, height, resolution: cells.resolution, runs, ...(startsWithOne && { startsWithOne }) }
}

/** The smallest box around the cells that are inside. */
function boxOf({ width, height, inside }: Cells) {
  let [left, right, top, bottom] = [width, -1, height, -1]
  for (let row = 0; row < height; row++) {
    const first = inside.subarray(row * width, (row + 1) * width).indexOf(1)
    if (first < 0) continue
    left = Math.min(left, first)
    right = Math.max(right, inside.subarray(row * width, (row + 1) * width).lastIndexOf(1))
    top = Math.min(top, row)
    bottom = row
  }
  return right < 0 ? undefined : { left, top, width: right - left + 1, height: bottom - top + 1 }
}

/** How many pixels of the image the region covers. Parts of pixels count too. */
export function areaOf({ runs, startsWithOne, resolution = 1 }: Region): number {
  const first = startsWithOne ? 0 : 1
  return runs.reduce((sum, run, index) => (index % 2 === first ? sum + run : sum), 0) / resolution ** 2
}
