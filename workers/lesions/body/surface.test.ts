/*
 * Checks the surface that is computed from a lesion's slices. Each shape goes through bodyOf and
 * surfaceOf, and the triangles that come out are measured here on their own: openSides shows
 * whether they close, volumeOf how much they enclose. The points must also lie around the place
 * where the voxels were.
 */
import { expect, test } from 'vitest'
import { regionOf, type Region } from '../region.ts'
import { bodyOf, type LesionSlice } from './body.ts'
import { surfaceOf, type Surface } from './surface.ts'

/** An ellipsoid around the middle of pixel and slice 20, as its slices cut it. */
function ball(radii: readonly [number, number, number], resolution: 1 | 8 = 1): LesionSlice[] {
  const width = 42 * resolution
  return Array.from({ length: 41 }, (_, slice): LesionSlice | undefined => {
    const inside = Uint8Array.from({ length: width ** 2 }, (_cell, at) => {
      const place = [((at % width) + 0.5) / resolution - 20.5, (Math.floor(at / width) + 0.5) / resolution - 20.5, slice - 20]
      return Math.hypot(...place.map((part, axis) => part / radii[axis]!)) <= 1 ? 1 : 0
    })
    const region: Region | undefined = regionOf({ x: 0, y: 0, width, height: width, resolution, inside })
    // Slices beyond the ellipsoid give no region and drop out. With a radius of 9, slices 11 to 29
    // are left, so index 9 of the result is slice 20, the widest one.
    return region && { slice, region }
  }).filter((slice) => slice !== undefined)
}

/** Adds up the wedges between each triangle and the origin. The sum is negative if the triangles face inwards. */
function volumeOf({ points, triangles }: Surface): number {
  const corner = (index: number) => points.subarray(index * 3, index * 3 + 3) as unknown as [number, number, number]
  let volume = 0
  for (let at = 0; at < triangles.length; at += 3) {
    const [a, b, c] = [corner(triangles[at]!), corner(triangles[at + 1]!), corner(triangles[at + 2]!)]
    volume += (a[0] * (b[1] * c[2] - b[2] * c[1]) + a[1] * (b[2] * c[0] - b[0] * c[2]) + a[2] * (b[0] * c[1] - b[1] * c[0])) / 6
  }
  return volume
}

/**
 * Counts the sides that only one triangle has. On a closed surface, each side belongs to two triangles, which run along
 * it in opposite directions.
 */
function openSides({ triangles }: Surface): number {
  const sides = new Map<string, number>()
  for (let at = 0; at < triangles.length; at++) {
    const [from, to] = [triangles[at]!, triangles[at % 3 === 2 ? at - 2 : at + 1]!]
    const key = `${Math.min(from, to)}-${Math.max(from, to)}`
    // A triangle 0, 1, 2 adds 1 to 0-1 and to 1-2 and takes 1 from 0-2. A neighbour that runs the
    // other way brings the sum back to 0. Two that run the same way give 2 or -2, which counts as
    // open too.
    sides.set(key, (sides.get(key) ?? 0) + Math.sign(to - from))
  }
  return [...sides.values()].filter((sum) => sum !== 0).length
}

const pixel: Region = { x: 20, y: 20, width: 1, height: 1, resolution: 1, runs: [1], startsWithOne: true }

test.each<[string, LesionSlice[], [column: number, row: number, slice: number], leastShare?: number]>([
  ['a ball', ball([15, 15, 15]), [1, 1, 1]],
  ['an ellipsoid of high pixels and thick slices', ball([20, 10, 3], 8), [0.5, 1, 5]],
  ['one slice', [{ slice: 3, region: ball([9, 9, 9])[9]!.region }], [0.7, 0.7, 3]],
  ['one pixel', [{ slice: 3, region: pixel }], [1, 1, 1], 0.5],
])('the surface of %s is closed and holds what its voxels do', (_, slices, [column, row, slice], leastShare = 0.95) => {
  const body = bodyOf(slices)!
  const surface = surfaceOf(body, { column, row, slice })
  const voxels = body.inside.reduce((sum, voxel) => sum + voxel, 0) * column * row * slice
  expect(openSides(surface)).toBe(0)
  // A surface that is turned inside out has a negative volume and fails here. The single pixel may
  // lose more, since surfaceOf moves its points outwards by half a pixel at most.
  expect(volumeOf(surface) / voxels).toBeGreaterThan(leastShare)
  expect(volumeOf(surface) / voxels).toBeLessThan(1.05)
  const middle = [0, 1, 2].map((axis) => surface.points.filter((_point, at) => at % 3 === axis)).map((all) => (Math.min(...all) + Math.max(...all)) / 2)
  expect(middle[0]).toBeCloseTo(20.5 * column, 0)
  // Slice 3 alone fills 3 to 4, so its middle is at 3.5 times the spacing.
  expect(middle[2]).toBeCloseTo(((slices[0]!.slice + slices.at(-1)!.slice + 1) / 2) * slice, 1)
})
