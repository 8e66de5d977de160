/** Makes bodies with a smooth surface of lesions that are outlined slice by slice. */
import type { VolumeGrid } from '#shared/geometry/volume-grid.ts'
import { shapesBetween } from '../../lesions/body/region-between.ts'
import { regionOf } from '../../lesions/region.ts'
import { smoothing } from '../../smooth-voxels.ts'
import { maskOf } from './cut.ts'
import type { LesionOutlines } from '../messages.ts'

type Triple = readonly [number, number, number]

/** A box around all lesions, in voxels of the volume. */
export type LesionMarks = {
  readonly from: Triple
  readonly size: Triple
  /** Two numbers for each voxel: how much of it belongs to a lesion, and the number of that lesion. */
  readonly coverageAndNumber: Uint8Array
}

/** Voxels around the lesions in which their smoothed surfaces can end. */
const MARGIN = 3
const SMOOTHINGS = 2
const INSIDE = 140

export function markLesions(lesions: readonly LesionOutlines[], { columns, rows, slices }: VolumeGrid): LesionMarks | undefined {
  const points = lesions.flat().flatMap(({ slice, polygons }) => polygons.flat().map(([x, y]): Triple => [x, y, slice]))
  if (points.length === 0) return undefined
  const ends = [columns, rows, slices].map((count, axis) => {
    const [lowest, highest] = points.reduce(([low, high], point) => [Math.min(low, point[axis]!), Math.max(high, point[axis]!)], [Infinity, -Infinity])
    return [Math.max(0, Math.floor(lowest!) - MARGIN), Math.min(count, Math.ceil(highest!) + MARGIN + 1)] as const
  })
  const from = ends.map(([first]) => first) as unknown as Triple
  const size = ends.map(([first, end]) => Math.max(1, end - first)) as unknown as Triple
  const plane = size[0] * size[1]
  const marked = new Uint8Array(plane * size[2] * 2)
  for (const [number, lesion] of lesions.entries()) {
    const coverage = new Uint8Array(plane * size[2])
    for (const { slice, polygons } of lesion) {
      const start = (slice - from[2]) * plane
      // A hole lies inside two outlines, that of the lesion and its own. So each outline swaps what is inside and outside.
      for (const polygon of polygons) {
        const { pixels } = maskOf(polygon.map(([x, y]) => [x - from[0], y - from[1]] as const), size[0], size[1])
        for (let at = 0; at < plane; at++) if (pixels[at] === 1) coverage[start + at] = 255 - coverage[start + at]!
      }
    }
    fillBetween(lesion.map(({ slice }) => slice - from[2]), coverage, size)
    const sharp = coverage.slice()
    for (let time = 0; time < SMOOTHINGS; time++) for (const _ of smoothing(coverage, size));
    for (let at = 0; at < coverage.length; at++) {
      // Smoothing would remove a lesion that is only one slice thick, so voxels inside it keep a least value.
      if (sharp[at] === 255) coverage[at] = Math.max(coverage[at]!, INSIDE)
      if (coverage[at]! <= marked[at * 2]!) continue
      marked[at * 2] = coverage[at]!
      marked[at * 2 + 1] = number
    }
  }
  return { from, size, coverageAndNumber: marked }
}

/** Fills the slices between two outlined ones. The shape changes evenly from one to the other. */
function fillBetween(outlined: readonly number[], coverage: Uint8Array, [width, height]: Triple): void {
  const slices = outlined.toSorted((a, b) => a - b)
  const grid = { x: 0, y: 0, width, height, step: 1 }
  const planeOf = (slice: number) => coverage.subarray(slice * width * height, (slice + 1) * width * height)
  for (const [index, next] of slices.entries()) {
    const before = slices[index - 1] ?? next
    if (next - before < 2) continue
    const [from, to] = [before, next].map((slice) => regionOf({ ...grid, resolution: 1, inside: planeOf(slice).map((value) => value && 1) }))
    if (!from || !to) continue
    const shapeAt = shapesBetween({ from, to }, grid)
    for (let slice = before + 1; slice < next; slice++) planeOf(slice).set(shapeAt((slice - before) / (next - before)).map((value) => value * 255))
  }
}
