/** The surface of a body, closed and smooth, around as much as its voxels hold. */
import { distancesOf } from '../../distances.ts'
import { smoothing } from '../../smooth-voxels.ts'
import { MOST_SURFACE_CELLS } from '../job-limits.ts'
import { bodyOf, type Body, type LesionSlice } from './body.ts'
import type { Spacing } from './diameters.ts'
import { evened, normalsOf, sizeOf } from './mesh.ts'
import { netOf, type Field } from './surface-net.ts'

export type Surface = {
  /** In mm along the columns, the rows and the slices of the stack, from the corner of its first voxel. */
  readonly points: Float32Array<ArrayBuffer>
  /** Outwards, of length 1. */
  readonly normals: Float32Array<ArrayBuffer>
  /** Three points each. */
  readonly triangles: Uint32Array<ArrayBuffer>
}

type SurfaceRequest = {
  /** Bodies for themselves: nothing is filled in between them. */
  readonly parts: readonly (readonly LesionSlice[])[]
  readonly spacing: Spacing
}

/** One for all parts. */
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
  // The field's first value stands in the middle of the voxel before the first one.
  for (let at = 0; at < points.length; at++) points[at] = corner[at % 3]! + points[at]! * size[at % 3]! - cell[at % 3]! / 2
  const normals = evened(normalsOf(points, triangles), triangles)
  // The net cuts corners, most of all those of small bodies.
  const { volume, area } = sizeOf(points, triangles)
  const short = (voxels * cell[0] * cell[1] * cell[2] - volume) / area
  const move = Math.min(short, Math.min(cell[0], cell[1]) / 2)
  for (let at = 0; at < points.length; at++) points[at]! += normals[at]! * move
  return { points, normals, triangles }
}

/**
 * How far each place lies outside, in mm, with one empty voxel around the body. Slices lie further apart than pixels:
 * `layers` steps lead from one to the next.
 */
function fieldOf({ inside, size: [width, height, depth] }: Body, [column, row, slice]: readonly [number, number, number]): { field: Field; layers: number } {
  const pixel = Math.sqrt(column * row)
  const [wide, high] = [width + 2, height + 2]
  const plane = wide * high
  const layers = Math.max(1, Math.min(Math.round(slice / pixel), Math.floor(MOST_SURFACE_CELLS / (plane * (depth + 1)))))
  // Beyond this a voxel is as far inside, or outside, as any other; so what one slice has and the next has not ends half-way.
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
  // What is thin or small would be smoothed away.
  for (let at = 0; at < values.length; at++) if (sharp[at]! < 0 && values[at]! > -KEPT * pixel) values[at] = -KEPT * pixel
  return { field, layers }
}

/** Enough for the stairs along the pixels to disappear. */
const SMOOTHINGS = 3
/** In pixels: how deep inside whatever was inside before stays at least. */
const KEPT = 0.15
const LEVELS = 4096

/** Half-way between the values of as many as there should be cells inside, and the next one. */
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
