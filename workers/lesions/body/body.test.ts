import { expect, test } from 'vitest'
import { bodyOf, type LesionSlice } from './body.ts'
import { union } from '../drawing/draw.ts'
import { piecesOf } from '../drawing/pieces.ts'
import { transitionsBetween } from '../drawing/transitions.ts'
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

const middleOf = ({ x, width, resolution = 1 }: Region) => Math.round((x + width / 2) / resolution)

test.each([
  ['drawn finely', disc(10), disc(20)],
  ['grown', disc(10, 1), disc(20, 1)],
  ['too large for the finest cells', disc(50), disc(58)],
  ['moved aside', disc(10), disc(12, FINE, 75)],
  ['apart', disc(6, FINE, 20), disc(12, FINE, 90)],
  ['in two pieces on one slice', union([disc(6, FINE, 20), disc(10, FINE, 80)])!, disc(12, FINE, 85)],
])('the area of what is %s changes evenly from slice to slice', (_, from, to) => {
  const shares = [0.25, 0.5, 0.9]
  const between = regionsBetween({ from, to, shares })
  shares.forEach((share, index) => {
    expect(between[index]!.resolution).toBe(FINE)
    expect(piecesOf(between[index]!).flatMap(({ holes }) => holes)).toEqual([])
    expect(areaOf(between[index]!)).toBeCloseTo(areaOf(from) + share * (areaOf(to) - areaOf(from)), 0)
  })
  expect(Math.sign(middleOf(between[2]!) - middleOf(between[0]!))).toBe(Math.sign(middleOf(to) - middleOf(from)))
})

test('lines run around all slices from the first to the last, and tell which of these were filled in', () => {
  const rings = ringsOf([{ slice: 6, region: disc(16) }, { slice: 3, region: disc(10) }])
  const radius = (line: readonly (readonly [number, number])[]) => Math.round(Math.max(...line.map(([x]) => x)) - 60)
  expect(rings.map(({ slice, isFilledIn, line }) => [slice, isFilledIn, radius(line)])).toEqual([[3, false, 10], [4, true, 12], [5, true, 14], [6, false, 16]])
})

test('a piece with nothing over it shrinks where it lies, and leaves the others as they are', () => {
  const [stray, other] = [disc(5, FINE, 20), disc(5, FINE, 90)]
  const [between] = regionsBetween({ from: union([stray, other])!, to: other, shares: [0.64] })
  const pieces = piecesOf(between!).map(({ outer }) => outer.map(([x]) => x)).map((columns) => [Math.min(...columns), Math.max(...columns)])
  // It has 0.36 of its area left, and so 0.6 of its radius.
  expect(pieces.toSorted(([a], [b]) => a! - b!).flat().map(Math.round)).toEqual([17, 23, 85, 95])
  // A piece may go on in two others, and each of these in a further one.
  const wide = disc(35, FINE, 55)
  expect(transitionsBetween(union([stray, other])!, wide)).toEqual([[union([stray, other]), wide]])
})

const areas = (slices: readonly LesionSlice[]) => {
  const { inside, size: [width, height, depth], step } = bodyOf(slices)!
  return Array.from({ length: depth }, (_, k) =>
    inside.subarray(k * width * height, (k + 1) * width * height).reduce((sum, cell) => sum + cell, 0) * step[0] ** 2)
}

test('a body has all slices from the first to the last that is outlined', () => {
  const found = areas([{ slice: 7, region: disc(20) }, { slice: 3, region: disc(10) }, { slice: 8, region: disc(5) }])
  const radii = [10, 13.2, 15.8, 18, 20, 5]
  expect(found).toHaveLength(radii.length)
  for (const [index, radius] of radii.entries()) expect(Math.sqrt(found[index]! / Math.PI)).toBeCloseTo(radius, 0)
  expect(bodyOf([{ slice: 3, region: disc(10) }])!.from).toEqual([48, 48, 3])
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
