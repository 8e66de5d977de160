/** Smooths outlines that run along pixels. The area of each region stays the same, and none of it leaves its image. */
import type { ImageSize } from '../drawing/hand-shapes.ts'
import { areaOf, cellsOf, regionOf, type Cells, type Region, type Resolution } from '../region.ts'

/** A round outline needs cells that are finer than pixels. Large regions take long and get cells only half as fine. */
const leastResolution = ({ width, height }: Region): Resolution => (width * height > 128 ** 2 ? 2 : 4)
/** An outline that would move by less than this, in pixels and on average, counts as smooth. */
const LEAST_MOVE = 0.04
const PASSES = 3
const LEVELS = 4096

type OnImage = { readonly region: Region; readonly image: ImageSize }

/** For each region the smoothed one, or undefined if the region is already smooth. */
export const smoothAll = (regions: readonly OnImage[], onProgress: (share: number) => void = () => {}): readonly (Region | undefined)[] =>
  regions.map((each, index) => {
    onProgress(index / regions.length)
    return smooth(each)
  })

function smooth({ region, image }: OnImage): Region | undefined {
  const resolution = Math.max(region.resolution ?? 1, leastResolution(region)) as Resolution
  const cells = finer(cellsOf(region), resolution, (PASSES + 1) * resolution + 1, image)
  const { x, y, width, height, inside } = cells
  let blurred = new Int32Array(inside)
  for (let pass = 0; pass < PASSES; pass++) blurred = blur(blur(blurred, 1, resolution), width, resolution)
  const [left, top] = [Math.max(1, -x), Math.max(1, -y)]
  const [right, bottom] = [Math.min(width, image.columns * resolution - x), Math.min(height, image.rows * resolution - y)]
  const rows = Array.from({ length: bottom - top }, (_, row) => [(top + row) * width + left, (top + row) * width + right] as const)
  const level = levelWithArea(rows.map(([from, to]) => blurred.subarray(from, to)), (2 * resolution + 1) ** (2 * PASSES), areaOf(region) * resolution ** 2)

  const smoothed = new Uint8Array(inside.length)
  let [changed, edges] = [0, 0]
  for (const [from, to] of rows) {
    for (let at = from; at < to; at++) {
      if (blurred[at]! >= level) smoothed[at] = 1
      if (inside[at] !== smoothed[at]) changed++
      if (inside[at] !== inside[at - 1]) edges++
      if (inside[at] !== inside[at - width]) edges++
    }
  }
  return changed < LEAST_MOVE * resolution * edges ? undefined : regionOf({ ...cells, inside: smoothed })
}

/**
 * The same region in smaller cells, with `margin` cells around it. Beyond the border of the image lies its mirror image, since the lesion goes on
 * there in the patient: smoothed as if it ended, it would draw back from the border.
 */
function finer(cells: Cells, resolution: Resolution, margin: number, { columns, rows }: ImageSize): Cells {
  const times = resolution / cells.resolution
  const [x, y] = [cells.x * times - margin, cells.y * times - margin]
  const width = cells.width * times + 2 * margin
  const height = cells.height * times + 2 * margin
  const inside = new Uint8Array(width * height)
  const mirrored = (at: number, end: number) => (at < 0 ? -1 - at : at < end ? at : 2 * end - 1 - at)
  /** The row of the region from which each new row comes, or the column. */
  const sourcesOf = (length: number, first: number, pixels: number, from: number) =>
    Array.from({ length }, (_, at) => Math.floor(mirrored(first + at, pixels * resolution) / times) - from)
  const columnsOf = sourcesOf(width, x, columns, cells.x)
  for (const [row, source] of sourcesOf(height, y, rows, cells.y).entries()) {
    if (source < 0 || source >= cells.height) continue
    for (let column = 0; column < width; column++) {
      const from = columnsOf[column]!
      if (from >= 0 && from < cells.width) inside[row * width + column] = cells.inside[source * cells.width + from]!
    }
  }
  return { x, y, width, height, resolution, inside }
}

/**
 * Each value becomes the sum of itself and of `reach` neighbours on both sides. At its ends a row runs into the next one, which the margin
 * keeps away from the image.
 */
function blur(values: Int32Array, step: number, reach: number) {
  const result = new Int32Array(values.length)
  for (let at = reach * step; at < (reach + 1) * step; at++) for (let near = -reach; near <= reach; near++) result[at]! += values[at + near * step]!
  for (let at = (reach + 1) * step; at < values.length - reach * step; at++) {
    result[at] = result[at - step]! + values[at + reach * step]! - values[at - (reach + 1) * step]!
  }
  return result
}

/** The level above which there are as many values as the region had cells. */
function levelWithArea(rows: readonly Int32Array[], highest: number, area: number): number {
  const counts = new Uint32Array(LEVELS + 1)
  const share = LEVELS / highest
  for (const row of rows) for (let at = 0; at < row.length; at++) counts[Math.round(row[at]! * share)]!++
  let level = LEVELS
  for (let above = counts[level]!; level > 1 && above + counts[level - 1]! / 2 < area; ) above += counts[--level]!
  return (level - 0.5) / share
}
