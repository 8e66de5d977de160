/** Converts a region to larger cells, which take less room. */
import { regionOf, type Region, type Resolution } from '../region.ts'
import { spansOf } from './spans.ts'

/** Of the larger cells, those become part of the region that it covers most, as many as have the area of `pixels`. */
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
  const inside = covered.map((cells) => Number(cells > least || (cells === least && missing-- > 0)))
  return regionOf({ x, y, width, height, resolution, inside })
}
