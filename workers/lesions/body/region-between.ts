/** Estimates what a lesion covers on slices that the user has not outlined. */
import { blend, distancesOf } from '../../distances.ts'
import { transitionsBetween } from '../drawing/transitions.ts'
import { MOST_CELLS_BETWEEN } from '../job-limits.ts'
import { FINE, regionOf, type Region, type Resolution } from '../region.ts'
import { boxAround, sample, withStep, type ImageGrid } from './sample.ts'

type Outlines = { readonly from: Region; readonly to: Region }

/**
 * Two outlined slices. `shares` says for each slice between them how far it lies on the way from one to the other, from
 * 0 to 1.
 */
export type Gap = Outlines & { readonly shares: readonly number[] }

/**
 * Answers a function that gives the shape at any share of the way between two outlines, in the cells of the grid. Its area changes
 * evenly, which is how the volume is counted. A piece with nothing over it on the other slice shrinks towards its middle.
 */
export function shapesBetween({ from, to }: Outlines, grid: ImageGrid, sampled = sample): (share: number) => Uint8Array<ArrayBuffer> {
  const changes = transitionsBetween(from, to).map((regions) => {
    const shapes = regions.map((region) => region && sampled(region, grid))
    const [first, last] = shapes.map((shape) => shape && distancesOf(shape, grid.width, grid.height))
    const [fromCells, toCells] = shapes.map((shape) => shape?.reduce((sum, cell) => sum + cell, 0) ?? 0) as [number, number]
    return (share: number) => blend((first ?? last)!, (last ?? first)!, share, Math.round(fromCells + share * (toCells - fromCells)))
  })
  return (share) => changes.map((shapeAt) => shapeAt(share)).reduce((whole, part) => whole.map((cell, at) => cell | part[at]!))
}

export function regionsBetween({ shares, ...outlines }: Gap): readonly (Region | undefined)[] {
  const box = boxAround([outlines.from, outlines.to])
  const resolutions: readonly Resolution[] = [FINE, 4, 2, 1]
  const resolution = resolutions.find((cells) => box.width * box.height * cells ** 2 <= MOST_CELLS_BETWEEN) ?? 1
  const grid = withStep(box, 1 / resolution)
  const fine = withStep(box, 1 / FINE)
  const shapeAt = shapesBetween(outlines, grid)
  return shares.map((share) => {
    const between = regionOf({ ...inCells(grid, resolution), inside: shapeAt(share) })
    return !between || resolution === FINE ? between : regionOf({ ...inCells(fine, FINE), inside: sample(between, fine) })
  })
}

const inCells = ({ x, y, width, height }: { x: number; y: number; width: number; height: number }, resolution: Resolution) =>
  ({ x: x * resolution, y: y * resolution, width, height, resolution })
