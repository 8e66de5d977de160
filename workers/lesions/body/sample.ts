import type { ImageSize } from '../drawing/hand-shapes.ts'
import { spansOf } from '../drawing/spans.ts'
import type { Region } from '../region.ts'

/**
 * A grid of square cells over an image. `x` and `y` are its corner and `step` is the side of a cell, all in pixels of
 * the image.
 */
export type ImageGrid = {
  readonly x: number
  readonly y: number
  /** The number of cells in each row and column. */
  readonly width: number
  readonly height: number
  readonly step: number
}

/** A grid of whole pixels that holds all the regions. */
export function boxAround(regions: readonly Region[], margin = 0): ImageGrid {
  let [left, top, right, bottom] = [Infinity, Infinity, -Infinity, -Infinity]
  for (const { x, y, width, height, resolution = 1 } of regions) {
    left = Math.min(left, Math.floor(x / resolution))
    top = Math.min(top, Math.floor(y / resolution))
    right = Math.max(right, Math.ceil((x + width) / resolution))
    bottom = Math.max(bottom, Math.ceil((y + height) / resolution))
  }
  return { x: left - margin, y: top - margin, width: right - left + 2 * margin, height: bottom - top + 2 * margin, step: 1 }
}

/** The same area, divided into cells of another size. */
export function withStep(grid: ImageGrid, step: number): ImageGrid {
  const share = grid.step / step
  return { ...grid, width: Math.ceil(grid.width * share), height: Math.ceil(grid.height * share), step }
}

/** The part of a grid of whole pixels that lies on the image. */
export function onImage({ x, y, width, height, step }: ImageGrid, { columns, rows }: ImageSize): ImageGrid {
  const [left, top] = [Math.max(0, x), Math.max(0, y)]
  return { x: left, y: top, width: Math.min(columns, x + width) - left, height: Math.min(rows, y + height) - top, step }
}

/**
 * Marks the cells that count as voxels of the lesion. A painted pixel counts if its first cell is painted, as other readers of the masks
 * have it too. Of a drawn line, the middle decides.
 */
export function sampleCounted(region: Region, grid: ImageGrid): Uint8Array<ArrayBuffer> {
  if (region.lines) return sample(region, grid)
  const { x, y, width, height, step } = grid
  const { resolution, top, rows } = spansOf(region)
  const sampled = new Uint8Array(width * height)
  const pixelAt = (from: number, cell: number) => (from + Math.floor((cell + 0.5) * step)) * resolution
  for (let row = 0; row < height; row++) {
    const spans = rows[pixelAt(y, row) - top] ?? []
    for (let span = 0, column = 0; span < spans.length; span += 2) {
      while (column < width && pixelAt(x, column) < spans[span]!) column++
      for (; column < width && pixelAt(x, column) < spans[span + 1]!; column++) sampled[row * width + column] = 1
    }
  }
  return sampled
}

/** Marks the cells whose middle lies in the region with 1. */
export function sample(region: Region, { x, y, width, height, step }: ImageGrid): Uint8Array<ArrayBuffer> {
  const { resolution, top, rows } = spansOf(region)
  const sampled = new Uint8Array(width * height)
  /** The first column of the grid whose middle does not lie before this border of a span. */
  const columnAt = (border: number) => Math.min(width, Math.max(0, Math.ceil((border / resolution - x) / step - 0.5)))
  for (let row = 0; row < height; row++) {
    const spans = rows[Math.floor((y + (row + 0.5) * step) * resolution) - top] ?? []
    for (let at = 0; at < spans.length; at += 2) sampled.fill(1, row * width + columnAt(spans[at]!), row * width + columnAt(spans[at + 1]!))
  }
  return sampled
}
