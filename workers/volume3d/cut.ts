/** What a freehand loop takes away: all voxels behind it, however deep they lie. */
import { cross, dot, minus } from '#shared/geometry/vectors.ts'
import type { ViewCamera } from '#shared/geometry/view-camera.ts'
import type { VolumeGrid } from '#shared/geometry/volume-grid.ts'
import type { Vector3 } from '#shared/images/instance-record.ts'
import type { Outline } from './messages.ts'

type OutlineMask = {
  readonly width: number
  readonly height: number
  /** Row after row, 1 inside. */
  readonly pixels: Uint8Array
}

/** By the even-odd rule, at the middle of each pixel. */
export function maskOf(outline: Outline, width: number, height: number): OutlineMask {
  const pixels = new Uint8Array(width * height)
  for (let row = 0; row < height; row++) {
    const y = row + 0.5
    const crossings = outline.flatMap(([x, top], index) => {
      const [before, bottom] = outline.at(index - 1)!
      return top > y === bottom > y ? [] : [x + ((before - x) * (y - top)) / (bottom - top)]
    })
    crossings.sort((a, b) => a - b)
    for (let pair = 0; pair + 1 < crossings.length; pair += 2) {
      const [from, to] = [Math.ceil(crossings[pair]! - 0.5), Math.ceil(crossings[pair + 1]! - 0.5)]
      if (to > 0 && from < width) pixels.fill(1, row * width + Math.max(0, from), row * width + Math.min(width, to))
    }
  }
  return { width, height, pixels }
}

/** Where on the view a voxel is seen: at the start, and so much further for each column, row and slice. */
type OnView = { readonly start: readonly [number, number]; readonly steps: readonly (readonly [number, number])[] }

function onView({ origin, spacing, direction }: VolumeGrid, { centre, normal, up, height: heightMm }: ViewCamera, width: number, height: number): OnView {
  const right = cross(up, normal)
  const scale = height / heightMm
  const seen = (way: Vector3): readonly [number, number] => [dot(way, right) * scale, -dot(way, up) * scale]
  const [x, y] = seen(minus(origin, centre))
  return {
    start: [x + width / 2, y + height / 2],
    steps: direction.map((way, axis) => seen(way.map((part) => part * spacing[axis]!) as unknown as Vector3)),
  }
}

/** Marks them with 1, slice after slice, and answers for each slice how many were not marked before. */
export function* cutting(removed: Uint8Array, grid: VolumeGrid, { pixels, width, height }: OutlineMask, eye: ViewCamera): Generator<number> {
  const { columns, rows, slices } = grid
  const { start, steps: [column, row, slice] } = onView(grid, eye, width, height) as OnView & { steps: [[number, number], [number, number], [number, number]] }
  for (let k = 0, at = 0; k < slices; k++) {
    let count = 0
    for (let j = 0; j < rows; j++) {
      let x = start[0] + k * slice[0] + j * row[0]
      let y = start[1] + k * slice[1] + j * row[1]
      for (let i = 0; i < columns; i++, at++, x += column[0], y += column[1]) {
        if (x < 0 || y < 0 || x >= width || y >= height || pixels[(y | 0) * width + (x | 0)] === 0 || removed[at] === 1) continue
        removed[at] = 1
        count++
      }
    }
    yield count
  }
}
