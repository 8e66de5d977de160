/** Smooths outlines that run along pixels. The area of each region stays the same. */
import { areaOf, cellsOf, regionOf, type Cells, type Region, type Resolution } from '../region.ts'

/** A round outline needs cells that are finer than pixels. Large regions take long and get cells only half as fine. */
const leastResolution = ({ width, height }: Region): Resolution => (width * height > 128 ** 2 ? 2 : 4)
/** An outline that would move by less than this, in pixels and on average, counts as smooth. */
const LEAST_MOVE = 0.04
const PASSES = 3
const LEVELS = 4096

/** For each region the smoothed one, or undefined if the region is already smooth. */
export const smoothAll = (regions: readonly Region[], onProgress: (share: number) => void = () => {}): readonly (Region | undefined)[] =>
  regions.map((region, index) => {
    onProgress(index / regions.length)
    return smooth(region)
  })

function smooth(region: Region): Region | undefined {
  const resolution = Math.max(region.resolution ?? 1, leastResolution(region)) as Resolution
  const cells = finer(cellsOf(region), resolution, (PASSES + 1) * resolution + 1)
  const { width, inside } = cells
  let blurred = new Int32Array(inside)
  for (let pass = 0; pass < PASSES; pass++) blurred = blur(blur(blurred, 1, resolution), width, resolution)
  const level = levelWithArea(blurred, (2 * resolution + 1) ** (2 * PASSES), areaOf(region) * resolution ** 2)
  const smoothed = new Uint8Array(inside.length)
  for (let at = 0; at < smoothed.length; at++) if (blurred[at]! >= level) smoothed[at] = 1

  let [changed, edges] = [0, 0]
  for (let at = width; at < inside.length; at++) {
    if (inside[at] !== smoothed[at]) changed++
    if (inside[at] !== inside[at - 1]) edges++
    if (inside[at] !== inside[at - width]) edges++
  }
  return changed < LEAST_MOVE * resolution * edges ? undefined : regionOf({ ...cells, inside: smoothed })
}

/** The same region in smaller cells, with `margin` empty cells around it. */
function finer(cells: Cells, resolution: Resolution, margin: number): Cells {
  const times = resolution / cells.resolution
  const width = cells.width * times + 2 * margin
  const height = cells.height * times + 2 * margin
  const inside = new Uint8Array(width * height)
  for (let row = margin; row < height - margin; row++) {
    const from = Math.floor((row - margin) / times) * cells.width
    for (let column = margin; column < width - margin; column++) {
      inside[row * width + column] = cells.inside[from + Math.floor((column - margin) / times)]!
    }
  }
  return { x: cells.x * times - margin, y: cells.y * times - margin, width, height, resolution, inside }
}

/**
 * Each value becomes the sum of itself and of `reach` neighbours on both sides. The empty margin keeps the rows from
 * running into each other.
 */
function blur(values: Int32Array, step: number, reach: number) {
  const result = new Int32Array(values.length)
  for (let at = (reach + 1) * step; at < values.length - reach * step; at++) {
    result[at] = result[at - step]! + values[at + reach * step]! - values[at - (reach + 1) * step]!
  }
  return result
}

/** The level above which there are as many values as the region had cells. */
function levelWithArea(values: Int32Array, highest: number, area: number): number {
  const counts = new Uint32Array(LEVELS + 1)
  const share = LEVELS / highest
  for (let at = 0; at < values.length; at++) counts[Math.round(values[at]! * share)]!++
  let level = LEVELS
  for (let above = counts[level]!; level > 1 && above + counts[level - 1]! / 2 < area; ) above += counts[--level]!
  return (level - 0.5) / share
}
