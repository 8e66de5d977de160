import { areaOf, cellsOf, type Cells, type Region } from '../region.ts'

/**
 * Leaves out the specks above and below a lesion. Where the surroundings are noisy, a few of their voxels lie in the range and touch
 * the lesion's last slice, and its height would grow by a slice or more at either end. The slice on which growing started stays.
 */
export function withoutNoiseAtEnds(regions: readonly (Region | undefined)[], start: number): readonly (Region | undefined)[] {
  const areas = regions.map((region) => (region ? areaOf(region) : 0))
  const isNoise = (slice: number, inward: 1 | -1) => {
    const region = regions[slice]
    // The tip of a small lesion or of a spike is narrow, too, but not so much smaller than what follows.
    return !region || (areas[slice]! * 20 < areas[slice + inward]! && !isWide(cellsOf(region)))
  }
  let [first, last] = [0, regions.length - 1]
  while (first < start && isNoise(first, 1)) first++
  while (last > start && isNoise(last, -1)) last--
  return regions.map((region, slice) => (slice >= first && slice <= last ? region : undefined))
}

/** Whether three by three cells lie inside somewhere. */
const isWide = ({ width, inside }: Cells) =>
  inside.some((_, at) => at % width > 1 && [0, 1, 2].every((row) => [0, 1, 2].every((column) => inside[at - row * width - column])))
