/** Makes a solid body of a lesion that is outlined slice by slice. Slices between outlined ones are filled in. */
import { BODY_SIDE } from '../job-limits.ts'
import type { ImageSize } from '../drawing/hand-shapes.ts'
import type { Region } from '../region.ts'
import { shapesBetween } from './region-between.ts'
import { boxAround, onImage, sample, sampleCounted } from './sample.ts'

/** The part of one image that a lesion covers. Slices are counted from 0 in the order of the stack. */
export type LesionSlice = {
  readonly slice: number
  readonly region: Region
  /** The lesion is not on the slices between this one and the outlined one before it, if there are any. Nothing is filled in there. */
  readonly isApart?: boolean
}

type Triple = readonly [x: number, y: number, slice: number]

/** A block of voxels around the lesion. `from` is the corner of its first voxel, in columns, rows and slices of the series. */
export type Body = {
  readonly from: Triple
  /** The size of these voxels in voxels of the series. It is more than 1 only for large lesions. */
  readonly step: Triple
  readonly size: Triple
  /** Columns first, then rows, then slices; 1 is inside the lesion. */
  readonly inside: Uint8Array<ArrayBuffer>
}

/** Empty pixels around the lesion, so that there is room for a body that grows by a voxel. */
const MARGIN = 2

/** Lays out the voxels of the body. `slices` must be in their order. */
function gridAround(slices: readonly LesionSlice[], image?: ImageSize) {
  const [first, last] = [slices[0]!.slice, slices.at(-1)!.slice]
  const whole = boxAround(slices.map(({ region }) => region), MARGIN)
  const box = image ? onImage(whole, image) : whole
  const step = Math.max(1, box.width / BODY_SIDE, box.height / BODY_SIDE)
  const grid = { ...box, step, width: Math.ceil(box.width / step), height: Math.ceil(box.height / step) }
  const depth = Math.min(BODY_SIDE, last - first + 1)
  return { first, last, grid, depth, depthStep: (last - first + 1) / depth }
}

/** True if the lesion is so large that its body has coarser voxels than the series. */
export function isCoarse(slices: readonly LesionSlice[]): boolean {
  if (slices.length === 0) return false
  const { grid, depthStep } = gridAround(slices)
  return grid.step > 1 || depthStep > 1
}

/**
 * Makes the body of a lesion from its slices. Answers undefined if nothing is outlined. With the size of the images, it is the body whose
 * voxels are counted, which has none beyond the images. Without, it is the one that is shown.
 */
export function bodyOf(outlined: readonly LesionSlice[], image?: ImageSize): Body | undefined {
  if (outlined.length === 0) return undefined
  const slices = outlined.toSorted((a, b) => a.slice - b.slice)
  const { first, grid, depth, depthStep } = gridAround(slices, image)
  const sampled = image ? sampleCounted : sample
  const plane = grid.width * grid.height
  const inside = new Uint8Array(plane * depth)

  let next = 0
  let shapeAt: ReturnType<typeof shapesBetween> | undefined
  for (let k = 0; k < depth; k++) {
    const slice = Math.round(first + (k + 0.5) * depthStep - 0.5)
    while (slices[next]!.slice < slice) {
      next++
      shapeAt = undefined
    }
    const [before, after] = [slices[next - 1], slices[next]!]
    if (before && after.slice > slice) {
      if (after.isApart) continue
      shapeAt ??= shapesBetween({ from: before.region, to: after.region }, grid, sampled)
      inside.set(shapeAt((slice - before.slice) / (after.slice - before.slice)), k * plane)
    } else inside.set(sampled(after.region, grid), k * plane)
  }
  return { from: [grid.x, grid.y, first], step: [grid.step, grid.step, depthStep], size: [grid.width, grid.height, depth], inside }
}
