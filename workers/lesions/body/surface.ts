/** Computes the surface of a lesion's body. It is closed and smooth and encloses the same volume as the voxels. */
import { distancesOf } from '../../distances.ts'
import { smoothing } from '../../smooth-voxels.ts'
import { MOST_SURFACE_CELLS } from '../job-limits.ts'
import { bodyOf, type Body, type LesionSlice } from './body.ts'
import type { Spacing } from './diameters.ts'
import { evened, normalsOf, sizeOf } from './mesh.ts'
import { netOf, type Field } from './surface-net.ts'

export type Surface = {
  /** In mm along the columns, rows and slices of the series, from the outer corner of its first voxel. */
  readonly points: Float32Array<ArrayBuffer>
  /** The direction of the surface at each point. It points outwards and has the length 1. */
  readonly normals: Float32Array<ArrayBuffer>
  /** Three indices of points for each triangle. */
  readonly triangles: Uint32Array<ArrayBuffer>
}

type SurfaceRequest = {
  /** Each part becomes a body of its own: slices are not filled in between two parts. */
  readonly parts: readonly (readonly LesionSlice[])[]
  readonly spacing: Spacing
}

/** One surface that holds all the parts. */
export function surfaceOfParts({ parts, spacing }: SurfaceRequest): Surface {
  const surfaces = parts.flatMap((slices) => bodyOf(slices) ?? []).map((body) => surfaceOf(body, spacing))
  const starts = surfaces.map((_, index) => surfaces.slice(0, index).reduce((sum, { points }) => sum + points.length / 3, 0))
  return {
    points: joined(Float32Array, surfaces.map(({ points }) => points)),
    normals: joined(Float32Array, surfaces.map(({ normals }) => normals)),
    triangles: joined(Uint32Array, surfaces.map(({ triangles }, index) => triangles.map((point) => point + starts[index]!))),
  }
}

function joined<Numbers extends Float32Array<ArrayBuffer> | Uint32Array<ArrayBuffer>>(type: new (length: number) => Numbers, all: readonly Numbers[]): Numbers {
  const whole = new type(all.reduce((sum, { length }) => sum + length, 0))
  let at = 0
  for (const each of all) {
    whole.set(each, at)
    at += each.length
  }
  return whole
}

export function surfaceOf(body: Body, spacing: Spacing): Surface {
  const { from, step } = body
  const cell = [step[0] * spacing.column, step[1] * spacing.row, step[2] * spacing.slice] as const
  const { field, layers } = fieldOf(body, cell)
  const size = [cell[0], cell[1], cell[2] / layers]
  const corner = [from[0] * spacing.column, from[1] * spacing.row, from[2] * spacing.slice]
  const voxels = body.inside.reduce((sum, voxel) => sum + voxel, 0)
  const { points, triangles } = netOf(field, levelAround(field.values, voxels * layers))
  // The field has one voxel more than the body on each side, so it begins in the middle of that voxel.
  for (let at = 0; at < points.length; at++) points[at] = corner[at % 3]! + points[at]! * size[at % 3]! - cell[at % 3]! / 2
  const normals = evened(normalsOf(points, triangles), triangles)
  // The surface cuts corners, above all on small bodies. It is moved outwards until it encloses the volume of the voxels again.
  const { volume, area } = sizeOf(points, triangles)
  const short = (voxels * cell[0] * cell[1] * cell[2] - volume) / area
  const move = Math.min(short, Math.min(cell[0], cell[1]) / 2)
  for (let at = 0; at < points.length; at++) points[at]! += normals[at]! * move
  return { points, normals, triangles }
}

/**
 * For each point how far outside of the body it lies, in mm. There is one empty voxel around the body. Slices usually
 * lie further apart than pixels, so `layers` steps lead from one slice to the next.
 */
function fieldOf({ inside, size: [width, height, depth] }: Body, [column, row, slice]: readonly [number, number, number]): { field: Field; layers: number } {
  const pixel = Math.sqrt(column * row)
  const [wide, high] = [width + 2, height + 2]
  const plane = wide * high
  const layers = Math.max(1, Math.min(Math.round(slice / pixel), Math.floor(MOST_SURFACE_CELLS / (plane * (depth + 1)))))
  // Distances are cut off here. Otherwise a shape that only one of two slices has would not end half-way between them.
  const far = Math.max(slice, 2 * pixel)
  const values = new Float32Array(plane * ((depth + 1) * layers + 1)).fill(far)
  const away = new Float32Array(plane).fill(far)
  let before = away.slice()
  for (let k = 0; k <= depth; k++) {
    const after = away.slice()
    if (k < depth) {
      const distances = distancesOf(inside.subarray(k * width * height, (k + 1) * width * height), width, height)
      for (let at = 0; at < distances.length; at++) {
        after[(Math.floor(at / width) + 1) * wide + (at % width) + 1] = Math.max(-far, Math.min(far, distances[at]! * pixel))
      }
    }
    for (let layer = 1; layer <= layers; layer++) {
      const share = layer / layers
      const start = (k * layers + layer) * plane
      for (let at = 0; at < plane; at++) values[start + at] = before[at]! * (1 - share) + after[at]! * share
    }
    before = after
  }
  const field: Field = { values, size: [wide, high, (depth + 1) * layers + 1] }
  const sharp = values.slice()
  for (let time = 0; time < SMOOTHINGS; time++) for (const _ of smoothing(values, field.size));
  // Smoothing would remove thin and small shapes, so values that were inside stay inside.
  for (let at = 0; at < values.length; at++) if (sharp[at]! < 0 && values[at]! > -KEPT * pixel) values[at] = -KEPT * pixel
  return { field, layers }
}

/** After three times, the steps along the pixels are gone. */
const SMOOTHINGS = 3
/** The least depth, in pixels, that a voxel inside the body keeps while it is smoothed. */
const KEPT = 0.15
const LEVELS = 4096

/** The level that encloses as many values as the body had voxels. */
function levelAround(values: Float32Array, cells: number): number {
  let [lowest, highest] = [Infinity, -Infinity]
  for (const value of values) {
    if (value < lowest) lowest = value
    if (value > highest) highest = value
  }
  const width = (highest - lowest) / LEVELS
  const counts = new Uint32Array(LEVELS + 1)
  for (const value of values) counts[Math.floor((value - lowest) / width)]!++
  let [last, count] = [0, counts[0]!]
  while (count < cells) count += counts[++last]!
  let next = last + 1
  while (next < LEVELS && counts[next] === 0) next++
  return lowest + ((last + next + 1) / 2) * width
}
