import { cellsOf, type Region } from '../region.ts'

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

/** Marks the cells whose middle lies in the region with 1. */
export function sample(region: Region, grid: ImageGrid): Uint8Array<ArrayBuffer> {
  const { x, y, width, height, resolution, inside } = cellsOf(region)
  const cellAt = (corner: number, index: number) => Math.floor((corner + (index + 0.5) * grid.step) * resolution)
  const columns = Int32Array.from({ length: grid.width }, (_, index) => cellAt(grid.x, index) - x)
  const sampled = new Uint8Array(grid.width * grid.height)
  for (let row = 0; row < grid.height; row++) {
    const from = cellAt(grid.y, row) - y
    if (from < 0 || from >= height) continue
    for (let index = 0; index < grid.width; index++) {
      const column = columns[index]!
      if (column >= 0 && column < width) sampled[row * grid.width + index] = inside[from * width + column]!
    }
  }
  return sampled
}
