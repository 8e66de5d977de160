import { blend, distancesOf } from '../../distances.ts'
import { MOST_CELLS_BETWEEN } from '../job-limits.ts'
import { FINE, regionOf, type Region, type Resolution } from '../region.ts'
import { boxAround, sample, withStep } from './sample.ts'

/**
 * Two outlined slices. `shares` says for each slice between them how far it lies on the way from one to the other, from
 * 0 to 1.
 */
export type Gap = { readonly from: Region; readonly to: Region; readonly shares: readonly number[] }

/** Computes the regions of a lesion on slices that the user has not outlined. */
export function regionsBetween({ from, to, shares }: Gap): readonly (Region | undefined)[] {
  const box = boxAround([from, to])
  const resolutions: readonly Resolution[] = [FINE, 4, 2, 1]
  const resolution = resolutions.find((cells) => box.width * box.height * cells ** 2 <= MOST_CELLS_BETWEEN) ?? 1
  const grid = withStep(box, 1 / resolution)
  const distances = [from, to].map((region) => distancesOf(sample(region, grid), grid.width, grid.height))
  const fine = withStep(box, 1 / FINE)
  return shares.map((share) => {
    const between = regionOf({ ...inCells(grid, resolution), inside: blend(distances[0]!, distances[1]!, share) })
    return !between || resolution === FINE ? between : regionOf({ ...inCells(fine, FINE), inside: sample(between, fine) })
  })
}

const inCells = ({ x, y, width, height }: { x: number; y: number; width: number; height: number }, resolution: Resolution) =>
  ({ x: x * resolution, y: y * resolution, width, height, resolution })
