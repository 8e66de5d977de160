import { expect, test } from 'vitest'
import { bodyOf, type LesionSlice } from './body.ts'
import { areaOf, FINE, regionOf, type Region, type Resolution } from '../region.ts'
import { regionsBetween } from './region-between.ts'
import { ringsOf } from './rings.ts'

/** A disc around (60, 60), in pixels. */
function disc(radius: number, resolution: Resolution = FINE, centre = 60): Region {
  const width = 120 * resolution
  const inside = Uint8Array.from({ length: width ** 2 }, (_, at) => {
    const [x, y] = [(at % width) + 0.5, Math.floor(at / width) + 0.5]
    return Math.hypot(x / resolution - centre, y / resolution - 60) <= radius ? 1 : 0
  })
  return regionOf({ x: 0, y: 0, width, height: width, resolution, inside })!
}

test.each([
  ['drawn finely', 0.5, disc(10), disc(20), 15],
  ['grown', 0.25, disc(10, 1), disc(20, 1), 12.5],
  ['too large for the finest cells', 0.5, disc(50), disc(58), 54],
])('what is %s changes evenly from slice to slice', (_, share, from, to, radius) => {
  const between = regionsBetween({ from, to, shares: [share] })[0]!
  expect(between.resolution).toBe(FINE)
  expect(Math.sqrt(areaOf(between) / Math.PI)).toBeCloseTo(radius, 0)
})

test('lines run around all slices from the first to the last, and tell which of these were filled in', () => {
  const rings = ringsOf([{ slice: 6, region: disc(16) }, { slice: 3, region: disc(10) }])
  const radius = (line: readonly (readonly [number, number])[]) => Math.round(Math.max(...line.map(([x]) => x)) - 60)
  expect(rings.map(({ slice, isFilledIn, line }) => [slice, isFilledIn, radius(line)])).toEqual([[3, false, 10], [4, true, 12], [5, true, 14], [6, false, 16]])
})

test('regions that lie apart leave nothing half-way', () => {
  expect(regionsBetween({ from: disc(5, FINE, 20), to: disc(5, FINE, 90), shares: [0.5] })).toEqual([undefined])
})

const areas = (slices: readonly LesionSlice[]) => {
  const { inside, size: [width, height, depth], step } = bodyOf(slices)!
  return Array.from({ length: depth }, (_, k) =>
    inside.subarray(k * width * height, (k + 1) * width * height).reduce((sum, cell) => sum + cell, 0) * step[0] ** 2)
}

test('a body has all slices from the first to the last that is outlined', () => {
  const found = areas([{ slice: 7, region: disc(20) }, { slice: 3, region: disc(10) }, { slice: 8, region: disc(5) }])
  const radii = [10, 12.5, 15, 17.5, 20, 5]
  expect(found).toHaveLength(radii.length)
  for (const [index, radius] of radii.entries()) expect(Math.sqrt(found[index]! / Math.PI)).toBeCloseTo(radius, 0)
  expect(bodyOf([])).toBeUndefined()
})

test('a body that is larger than its voxels reach is made of larger ones', () => {
  const wide: Region = { x: 100, y: 40, width: 596, height: 296, resolution: 1, runs: [596 * 296], startsWithOne: true }
  const body = bodyOf([{ slice: 1, region: wide }, { slice: 300, region: wide }])!
  expect(body.size).toEqual([256, 128, 256])
  expect(body.step[0]).toBeCloseTo(600 / 256)
  expect(body.step[2]).toBeCloseTo(300 / 256)
  const volume = body.inside.reduce((sum, cell) => sum + cell, 0) * body.step[0] ** 2 * body.step[2]
  expect(volume / (596 * 296 * 300)).toBeCloseTo(1, 1)
})
