/** How long it takes to compute the surface of a lesion of 48 voxels to each side, compared with reading each voxel once. */
import { bodyOf } from '../../workers/lesions/body/body.ts'
import { surfaceOf } from '../../workers/lesions/body/surface.ts'
import { regionOf } from '../../workers/lesions/region.ts'
import type { Figure } from '../figure.ts'

const RADIUS = 48
const SIDE = 2 * RADIUS

const ball = Array.from({ length: SIDE }, (_, slice) => {
  const inside = Uint8Array.from({ length: SIDE * SIDE }, (_cell, at) =>
    Math.hypot((at % SIDE) - RADIUS + 0.5, Math.floor(at / SIDE) - RADIUS + 0.5, slice - RADIUS + 0.5) < RADIUS ? 1 : 0)
  return { slice, region: regionOf({ x: 100, y: 100, width: SIDE, height: SIDE, resolution: 1, inside })! }
})

function timeOf(work: () => unknown): number {
  const start = performance.now()
  work()
  return performance.now() - start
}

export async function benchSurface(): Promise<Figure[]> {
  const body = bodyOf(ball)!
  const reading = timeOf(() => body.inside.reduce((sum, voxel) => sum + voxel, 0))
  const value = timeOf(() => surfaceOf(body, { column: 1, row: 1, slice: 1 }))
  return [{ name: 'surface of a lesion', unit: 'ms', value, baseline: { name: 'reading', value: reading } }]
}
