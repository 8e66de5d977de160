/**
 * Splits a lesion into separate parts. Parts that hang together only by a thin bridge count as separate, since a grown
 * region often leaks into its surroundings through such a bridge.
 */
import { MOST_PART_VOXELS } from '../job-limits.ts'
import { cellsOf, regionOf, type Region } from '../region.ts'
import type { LesionSlice } from './body.ts'
import { boxAround, type ImageGrid } from './sample.ts'

export type LesionPart = {
  /** The number of pixels that the part touches, on all its slices. */
  readonly voxels: number
  /**
   * The number of those pixels that do not lie at an edge. When only one part can be kept, it is the one with the
   * largest core.
   */
  readonly core: number
  /** Nothing is lost by the split: all parts together cover what the lesion covered, at the same resolution. */
  readonly slices: readonly LesionSlice[]
}

/** The number of the part for each voxel, from 1 on; 0 belongs to no part. */
type Labels = Int32Array

/**
 * Answers the parts with the largest first, or undefined if the lesion is too large. Outlined slices count as
 * neighbours even if there are others between them, unless the lesion is not there.
 */
export function partsOf(outlined: readonly LesionSlice[], onProgress: (share: number) => void): readonly LesionPart[] | undefined {
  const slices = outlined.toSorted((a, b) => a.slice - b.slice)
  if (slices.length === 0) return []
  const box = boxAround(slices.map(({ region }) => region))
  const plane = box.width * box.height
  // An empty plane parts what does not hang together.
  let planes = 0
  const starts = slices.map(({ slice, isApart }, index) => (planes += isApart && slice - 1 > (slices[index - 1]?.slice ?? slice) ? 2 : 1) * plane - plane)
  if (plane * planes > MOST_PART_VOXELS) return undefined
  const voxels = new Uint8Array(plane * planes)
  for (const [index, { region }] of slices.entries()) markTouched(region, box, voxels.subarray(starts[index], starts[index]! + plane))
  onProgress(0.2)
  const { labels, cores } = labelsOf(voxels, box.width, box.height)
  onProgress(0.6)
  const boxes = boxesOf(labels, box.width, plane)
  const found = boxes.map(({ voxels: count }, index) => ({ voxels: count, core: cores[index] ?? 0, slices: [] as LesionSlice[] }))
  for (const [index, each] of slices.entries()) {
    const regions = split(each.region, box, labels.subarray(starts[index], starts[index]! + plane), boxes)
    for (const [part, own] of regions) found[part]!.slices.push({ ...each, region: own })
    onProgress(0.6 + (0.4 * (index + 1)) / slices.length)
  }
  return found.toSorted((a, b) => b.voxels - a.voxels)
}

function markTouched(region: Region, box: ImageGrid, plane: Uint8Array): void {
  const { x, y, width, height, resolution, inside } = cellsOf(region)
  for (let row = 0, at = 0; row < height; row++) {
    const start = (Math.floor((y + row) / resolution) - box.y) * box.width - box.x
    for (let column = 0; column < width; column++, at++) if (inside[at] === 1) plane[start + Math.floor((x + column) / resolution)] = 1
  }
}

function labelsOf(voxels: Uint8Array, width: number, height: number): { labels: Labels; cores: readonly number[] } {
  const labels = new Int32Array(voxels.length)
  const queue = new Int32Array(voxels.length)
  const spread = spreader({ voxels, labels, queue, width, height })
  const cores = labelEach(coresOf(voxels, width, height), 1, labels, queue, width, height)
  let length = 0
  for (let at = 0; at < labels.length; at++) if (labels[at]! > 0) queue[length++] = at
  // All cores grow at the same time, so each voxel between them goes to the nearest.
  spread(0, length)
  const rest = voxels.map((voxel, at) => (voxel === 1 && labels[at] === 0 ? 1 : 0))
  const loose = labelEach(rest, cores.length + 1, labels, queue, width, height)
  // A lesion without any core consists of thin parts only, and one of these must be chosen.
  return { labels, cores: cores.length > 0 ? cores : loose }
}

type Spreading = { readonly voxels: Uint8Array; readonly labels: Labels; readonly queue: Int32Array; readonly width: number; readonly height: number }

/**
 * Gives the label of each voxel in the queue to its unlabelled neighbours, which join the queue. Voxels that meet only
 * at an edge or a corner are no neighbours. Answers the new length of the queue.
 */
function spreader({ voxels, labels, queue, width, height }: Spreading) {
  const plane = width * height
  return (start: number, length: number): number => {
    let end = length
    for (let next = start; next < end; next++) {
      const at = queue[next]!
      const label = labels[at]!
      const column = at % width
      const row = Math.floor((at % plane) / width)
      const take = (near: number) => {
        if (voxels[near] !== 1 || labels[near] !== 0) return
        labels[near] = label
        queue[end++] = near
      }
      if (column > 0) take(at - 1)
      if (column < width - 1) take(at + 1)
      if (row > 0) take(at - width)
      if (row < height - 1) take(at + width)
      // Before the first and behind the last slice the index lies outside of the array, where `take` finds nothing.
      take(at - plane)
      take(at + plane)
    }
    return end
  }
}

/** Labels each group of connected voxels with a number of its own, from `first` on, and answers the size of each group. */
function labelEach(voxels: Uint8Array, first: number, labels: Labels, queue: Int32Array, width: number, height: number): number[] {
  const spread = spreader({ voxels, labels, queue, width, height })
  const sizes: number[] = []
  for (let at = 0; at < voxels.length; at++) {
    if (voxels[at] !== 1 || labels[at] !== 0) continue
    labels[at] = first + sizes.length
    queue[0] = at
    sizes.push(spread(0, 1))
  }
  return sizes
}

/** Marks the voxels whose four neighbours on the same slice all belong to the lesion. */
function coresOf(voxels: Uint8Array, width: number, height: number): Uint8Array {
  const cores = new Uint8Array(voxels.length)
  for (let line = 0; line < voxels.length / width; line++) {
    if (line % height === 0 || line % height === height - 1) continue
    for (let at = line * width + 1; at < (line + 1) * width - 1; at++) {
      cores[at] = voxels[at]! & voxels[at - 1]! & voxels[at + 1]! & voxels[at - width]! & voxels[at + width]!
    }
  }
  return cores
}

type PartBox = { voxels: number; left: number; right: number; top: number; bottom: number }

/** The smallest rectangle around each part that holds it on all slices. */
function boxesOf(labels: Labels, width: number, plane: number): readonly PartBox[] {
  const boxes: PartBox[] = []
  for (let at = 0; at < labels.length; at++) {
    if (labels[at] === 0) continue
    const box = (boxes[labels[at]! - 1] ??= { voxels: 0, left: Infinity, right: 0, top: Infinity, bottom: 0 })
    const column = at % width
    const row = Math.floor((at % plane) / width)
    box.voxels += 1
    if (column < box.left) box.left = column
    if (column > box.right) box.right = column
    if (row < box.top) box.top = row
    if (row > box.bottom) box.bottom = row
  }
  return boxes
}

/** Divides the region of one slice among the parts. */
function split(region: Region, box: ImageGrid, labels: Labels, boxes: readonly PartBox[]): readonly (readonly [part: number, own: Region])[] {
  const present = [...new Set(labels)].filter((label) => label > 0)
  if (present.length === 1) return [[present[0]! - 1, region]]
  const { x, y, width, height, resolution, inside } = cellsOf(region)
  return present.flatMap((label) => {
    const part = boxes[label - 1]!
    const left = Math.max(x, (box.x + part.left) * resolution)
    const top = Math.max(y, (box.y + part.top) * resolution)
    const right = Math.min(x + width, (box.x + part.right + 1) * resolution)
    const bottom = Math.min(y + height, (box.y + part.bottom + 1) * resolution)
    const own = new Uint8Array((right - left) * (bottom - top))
    for (let row = top, at = 0; row < bottom; row++) {
      const start = (Math.floor(row / resolution) - box.y) * box.width - box.x
      for (let column = left; column < right; column++, at++) {
        if (labels[start + Math.floor(column / resolution)] === label) own[at] = inside[(row - y) * width + column - x]!
      }
    }
    const found = regionOf({ x: left, y: top, width: right - left, height: bottom - top, resolution, inside: own })
    return found ? [[label - 1, found] as const] : []
  })
}
