/**
 * Counts how many voxels a lesion would gain or lose if its surface lay one voxel further out or in. This tells how
 * exact its volume can be.
 */
import type { ImageSize } from '../drawing/hand-shapes.ts'
import { bodyOf, type Body, type LesionSlice } from './body.ts'

/** `step` is the size of a counted voxel in voxels of the series. */
type BodyFigures = { readonly voxels: number; readonly inner: number; readonly outer: number; readonly step: Body['step'] }

type Counted = { readonly slices: readonly LesionSlice[]; readonly image: ImageSize }

export function bodyFiguresOf({ slices, image }: Counted): BodyFigures | undefined {
  const body = bodyOf(slices, image)
  return body && { ...shellsOf(body), step: body.step }
}

/**
 * Voxels that meet only at an edge or a corner do not count as neighbours. Nothing is gained above the first slice or
 * below the last one.
 */
function shellsOf({ inside, size: [width, height] }: Body) {
  const plane = width * height
  let [voxels, inner, outer] = [0, 0, 0]
  for (let at = 0; at < inside.length; at++) {
    const value = inside[at]!
    const column = at % width
    const row = Math.floor((at % plane) / width)
    const isEdge =
      (column > 0 && inside[at - 1] !== value) || (column < width - 1 && inside[at + 1] !== value) ||
      (row > 0 && inside[at - width] !== value) || (row < height - 1 && inside[at + width] !== value) ||
      (at >= plane && inside[at - plane] !== value) || (at + plane < inside.length && inside[at + plane] !== value)
    voxels += value
    if (isEdge && value === 1) inner += 1
    if (isEdge && value === 0) outer += 1
  }
  return { voxels, inner, outer }
}
