/**
 * What a lesion covers on one image. It is kept as it is stored, in run lengths: small enough to keep every step of
 * undo, and the same before and after saving. Who wants to change or measure it takes its cells.
 */
import type { BrushMaskRle } from '#shared/lesions/volume-records.ts'

export type Region = BrushMaskRle
export type Resolution = NonNullable<BrushMaskRle['resolution']>

/** A part of the image, cut into `resolution` cells along each side of a pixel. */
export type Cells = {
  /** Of the first cell, counted in cells from the corner of the image. */
  readonly x: number
  readonly y: number
  readonly width: number
  readonly height: number
  readonly resolution: Resolution
  /** Row after row; 1 is inside. */
  readonly inside: Uint8Array
}

/** Whatever is drawn by hand is drawn this finely. */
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

/** Nothing where no cell is inside. */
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

/** Around all cells that are inside. */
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

/** In square pixels of the image. */
export function areaOf({ runs, startsWithOne, resolution = 1 }: Region): number {
  const first = startsWithOne ? 0 : 1
  return runs.reduce((sum, run, index) => (index % 2 === first ? sum + run : sum), 0) / resolution ** 2
}
