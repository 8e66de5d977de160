/** Marks the voxels of lesions, so that each is seen as a body with a smooth surface. */
import type { VolumeGrid } from '#shared/geometry/volume-grid.ts'
import { bodyOf, type Body, type LesionSlice } from '../../lesions/body/body.ts'
import { smoothing } from '../../smooth-voxels.ts'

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

export function markLesions(lesions: readonly (readonly LesionSlice[])[], { columns, rows, slices }: VolumeGrid): LesionMarks | undefined {
  const bodies = lesions.flatMap((lesion, number) => {
    const body = bodyOf(lesion)
    return body ? { body, number } : []
  })
  if (bodies.length === 0) return undefined
  const ends = [columns, rows, slices].map((count, axis) => {
    const first = Math.min(...bodies.map(({ body: { from } }) => from[axis]!))
    const end = Math.max(...bodies.map(({ body: { from, size, step } }) => Math.ceil(from[axis]! + size[axis]! * step[axis]!)))
    return [Math.max(0, first - MARGIN), Math.min(count, end + MARGIN)] as const
  })
  const from = ends.map(([first]) => first) as unknown as Triple
  const size = ends.map(([first, end]) => Math.max(1, end - first)) as unknown as Triple
  const marked = new Uint8Array(size[0] * size[1] * size[2] * 2)
  for (const { body, number } of bodies) {
    const coverage = coverageOf(body, from, size)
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

/** A lesion is drawn as far as voxels belong to it by half. */
const HALF = 128

/** Whether a voxel of the volume belongs to a lesion that has a colour and is therefore shown. */
export function isInLesion({ from, size, coverageAndNumber }: LesionMarks, voxel: Triple, colours: readonly unknown[]): boolean {
  const [i, j, k] = [voxel[0] - from[0], voxel[1] - from[1], voxel[2] - from[2]]
  if (i < 0 || j < 0 || k < 0 || i >= size[0] || j >= size[1] || k >= size[2]) return false
  const at = ((k * size[1] + j) * size[0] + i) * 2
  return coverageAndNumber[at]! >= HALF && !!colours[coverageAndNumber[at + 1]!]
}

/** The voxels of the box that lie in the body have the value 255. Those of a large body are coarser. */
function coverageOf({ from, step, size: [width, height, depth], inside }: Body, corner: Triple, box: Triple): Uint8Array<ArrayBuffer> {
  const coverage = new Uint8Array(box[0] * box[1] * box[2])
  const cellsOf = (axis: 0 | 1 | 2) => Array.from({ length: box[axis] }, (_, at) => Math.floor((corner[axis] + at + 0.5 - from[axis]) / step[axis]))
  const [columns, rows, slices] = [cellsOf(0), cellsOf(1), cellsOf(2)]
  let at = 0
  for (const slice of slices) {
    for (const row of rows) {
      const start = (slice * height + row) * width
      const isBeside = slice < 0 || slice >= depth || row < 0 || row >= height
      for (const column of columns) coverage[at++] = !isBeside && column >= 0 && column < width && inside[start + column] === 1 ? 255 : 0
    }
  }
  return coverage
}
