import { cellsOf, type Region } from '../region.ts'

/** Square cells laid over an image, in its pixels: where their corner lies and how wide each is. */
export type ImageGrid = {
  readonly x: number
  readonly y: number
  /** In cells. */
  readonly width: number
  readonly height: number
  readonly step: number
}

/** Around the regions, in whole pixels of the image. */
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

/** The same place with other cells. */
export function withStep(grid: ImageGrid, step: number): ImageGrid {
  const share = grid.step / step
  return { ...grid, width: Math.ceil(grid.width * share), height: Math.ceil(grid.height * share), step }
}

/** 1 for each cell whose middle lies in the region. */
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
