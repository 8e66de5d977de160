/** Converts a region to larger cells, which take less room. */
import { areaOf, regionOf, type Region, type Resolution } from '../region.ts'
import { spansOf } from './spans.ts'

/** How much of a region may change its place. A thin rim would fall apart in large cells. */
const MOST_MOVED = 0.1

/**
 * Of the larger cells, those become part of the region that it covers most, as many as have the area of `pixels`. Answers undefined if the
 * shape or the area would not be kept.
 */
export function coarser(region: Region, resolution: Resolution, pixels: number): Region | undefined {
  const { resolution: finer, top, rows } = spansOf(region)
  const scale = finer / resolution
  const whole = scale ** 2
  const [x, y] = [Math.floor(region.x / scale), Math.floor(top / scale)]
  const [width, height] = [Math.ceil((region.x + region.width) / scale) - x, Math.ceil((top + rows.length) / scale) - y]
  /** How many of the small cells in each larger one are inside. */
  const covered = new Uint8Array(width * height)
  rows.forEach((row, index) => {
    const first = (Math.floor((top + index) / scale) - y) * width - x
    for (let at = 0; at < row.length; at += 2) {
      for (let from = row[at]!, to = from; from < row[at + 1]!; from = to) {
        const cell = Math.floor(from / scale)
        to = Math.min(row[at + 1]!, (cell + 1) * scale)
        covered[first + cell]! += to - from
      }
    }
  })
  const counts = new Uint32Array(whole + 1)
  for (const cells of covered) counts[cells]! += 1
  // Cells that are covered wholly are inside in any case, and those that are not covered at all never are.
  let [least, missing] = [whole - 1, Math.round(pixels * resolution ** 2) - counts[whole]!]
  while (least > 1 && missing > counts[least]!) missing -= counts[least--]!
  let moved = 0
  const inside = covered.map((cells) => {
    const isInside = cells > least || (cells === least && missing-- > 0)
    moved += isInside ? whole - cells : cells
    return Number(isInside)
  })
  const coarse = regionOf({ x, y, width, height, resolution, inside })
  const isKept = coarse && moved / finer ** 2 <= pixels * MOST_MOVED && Math.abs(areaOf(coarse) - pixels) <= pixels / 1000
  return isKept ? coarse : undefined
}
