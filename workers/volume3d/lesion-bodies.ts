/** Lesions as they were outlined, slice by slice, made into bodies with a smooth surface. */
import type { VolumeGrid } from '#shared/geometry/volume-grid.ts'
import { blend, distancesOf } from '../distances.ts'
import { smoothing } from '../smooth-voxels.ts'
import { maskOf } from './cut.ts'
import type { LesionOutlines } from './messages.ts'

type Triple = readonly [number, number, number]

/** Around all of them, in voxels of the volume. */
export type LesionMarks = {
  readonly from: Triple
  readonly size: Triple
  /** Of each voxel how much belongs to a lesion, and to which. */
  readonly coverageAndNumber: Uint8Array
}

/** Room for the surface to fade in. */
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
      // What lies in a hole is inside of two lines.
      for (const polygon of polygons) {
        const { pixels } = maskOf(polygon.map(([x, y]) => [x - from[0], y - from[1]] as const), size[0], size[1])
        for (let at = 0; at < plane; at++) if (pixels[at] === 1) coverage[start + at] = 255 - coverage[start + at]!
      }
    }
    fillBetween(lesion.map(({ slice }) => slice - from[2]), coverage, size)
    const sharp = coverage.slice()
    for (let time = 0; time < SMOOTHINGS; time++) for (const _ of smoothing(coverage, size));
    for (let at = 0; at < coverage.length; at++) {
      // What is one slice thin would be smoothed away.
      if (sharp[at] === 255) coverage[at] = Math.max(coverage[at]!, INSIDE)
      if (coverage[at]! <= marked[at * 2]!) continue
      marked[at * 2] = coverage[at]!
      marked[at * 2 + 1] = number
    }
  }
  return { from, size, coverageAndNumber: marked }
}

/** Slices that nobody has outlined, between others of the lesion: it changes evenly from one to the next. */
function fillBetween(outlined: readonly number[], coverage: Uint8Array, [width, height]: Triple): void {
  const slices = outlined.toSorted((a, b) => a - b)
  const planeOf = (slice: number) => coverage.subarray(slice * width * height, (slice + 1) * width * height)
  for (const [index, next] of slices.entries()) {
    const before = slices[index - 1] ?? next
    if (next - before < 2) continue
    const [from, to] = [before, next].map((slice) => distancesOf(planeOf(slice).map((value) => value && 1), width, height)) as [Float32Array, Float32Array]
    for (let slice = before + 1; slice < next; slice++) planeOf(slice).set(blend(from, to, (slice - before) / (next - before)).map((value) => value * 255))
  }
}
