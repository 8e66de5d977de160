/*
 * Checks which voxels end up in a grown lesion and when growing is refused, on slices drawn as
 * text. Requests come from such pictures with defaults that single cases override, and each result
 * is reduced to one area per slice, or to the reason for the refusal. A computed ball then checks
 * volume and position.
 */
import { expect, test } from 'vitest'
import { grow, type GrowRequest } from './grow.ts'
import { areaOf, cellsOf, regionOf, type Region } from '../region.ts'

/**
 * Picture rows must be exactly this long: all characters are joined and become one voxel each, so
 * a shorter row would shift what follows.
 */
const SIDE = 9

/** '#' has the value 100, every other voxel 0. */
const request = (slices: readonly (readonly string[])[], changes: Partial<GrowRequest> = {}): GrowRequest => ({
  voxels: Int16Array.from(slices.flat().join(''), (cell) => (cell === '#' ? 100 : 0)),
  size: [SIDE, SIDE, slices.length],
  corner: [10, 20],
  image: [64, 64],
  seed: [2, 2, 0],
  low: 50,
  high: 100,
  taken: slices.map(() => []),
  mostVoxels: 1000,
  ...changes,
})

const BLANK = '.........'
/**
 * Only a missing row turns blank; an empty string would stay empty.
 */
const picture = (...rows: readonly string[]) => Array.from({ length: SIDE }, (_, row) => rows[row] ?? BLANK)
const BLOCK = picture(BLANK, '.####....', '.####....', '.####....', '.####....')
const WIDE = picture(BLANK, ...Array<string>(5).fill('.#####...'))
/**
 * One cell is noise beside the 25 of WIDE, since 1 * 20 < 25. The two cells of TIP are not, since
 * 2 * 20 is more.
 */
const SPECK = picture(BLANK, BLANK, '..#......')
const TIP = picture(BLANK, BLANK, '..##.....')
const ELSEWHERE = picture(BLANK, BLANK, BLANK, BLANK, BLANK, BLANK, '......##.', '......##.')
const areas = (result: ReturnType<typeof grow>) => (result.ok ? result.regions.map((region) => (region ? areaOf(region) : 0)) : result.reason)

/**
 * Takes image pixels, not places in the box. Regions count in their own cells, so x 13 at
 * resolution 8 becomes 104.
 */
const covering = (x: number, y: number, width: number, height: number, resolution: 1 | 8 = 1): Region =>
  regionOf({ x: x * resolution, y: y * resolution, width: width * resolution, height: height * resolution, resolution, inside: new Uint8Array(width * height * resolution ** 2).fill(1) })!

// Expected areas are counted by hand. The bay has 20 cells around it and 4 in it, which makes 24.
// With the corner at column -1, the first column of BLOCK lands on image column 0 and counts as
// leaked.
test.each<readonly [string, GrowRequest, number[] | string]>([
  ['what touches from slice to slice', request([BLOCK, BLOCK, ELSEWHERE]), [16, 16, 0]],
  ['a speck of noise above and below is left out', request([SPECK, WIDE, WIDE, SPECK], { seed: [2, 2, 1] }), [0, 25, 25, 0]],
  ['a narrow tip stays', request([TIP, WIDE, TIP], { seed: [2, 2, 1] }), [2, 25, 2]],
  ['and a spike that is higher than a slice', request([SPECK, TIP, WIDE], { seed: [2, 2, 2] }), [1, 2, 25]],
  ['values at both ends of the range', request([BLOCK], { low: 100, high: 100 }), [16]],
  ['not what touches at a corner only', request([picture('......##.', '......##.', '..####...', '..####...', '..####...')]), [12]],
  ['a hole is filled', request([picture('', '.#####...', '.##..#...', '.##..#...', '.#####...').map((row) => row || BLANK)], { seed: [1, 1, 0] }), [20]],
  ['a bay two wide is closed', request([picture(BLANK, '.######..', '.######..', '.##..##..', '.##..##..')]), [24]],
  ['exactly as many as allowed', request([BLOCK], { mostVoxels: 16 }), [16]],
  ['one more than allowed', request([BLOCK], { mostVoxels: 15 }), 'leaked'],
  ['it ends at its box', request([BLOCK], { corner: [10, 20], size: [SIDE, 4, 1] }), [12]],
  ['it reaches the edge of the image', request([BLOCK], { corner: [-1, 20] }), 'leaked'],
  ['the start has another value', request([BLOCK], { seed: [8, 8, 0] }), 'seedOutOfRange'],
  ['the start lies outside the box', request([BLOCK], { seed: [-1, 2, 0] }), 'seedOutsideBox'],
  ['the start lies in another lesion', request([BLOCK], { taken: [[covering(12, 22, 1, 1)]] }), 'seedInOtherLesion'],
  ['another lesion keeps what it has', request([BLOCK, BLOCK], { taken: [[], [covering(13, 21, 2, 4, 8)]] }), [16, 8]],
  ['nor is it filled or closed over', request([picture(BLANK, '.#####...', '.##.##...', '.#####...')], { taken: [[covering(13, 22, 1, 1)]] }), [14]],
])('%s', (_, given, expected) => {
  expect(areas(grow(given))).toEqual(expected)
})

test('a ball has the volume of a ball, and lies where it was', () => {
  const [size, radius] = [40, 15]
  const voxels = new Int16Array(size ** 3)
  for (let at = 0; at < voxels.length; at++) {
    const [x, y, z] = [at % size, Math.floor(at / size) % size, Math.floor(at / size ** 2)]
    voxels[at] = Math.hypot(x - 20, y - 20, z - 20) <= radius ? 60 : 20
  }
  const result = grow(request([], { voxels, size: [size, size, size], seed: [20, 20, 20], low: 40, high: 80, taken: [], mostVoxels: voxels.length }))
  const regions = result.ok ? result.regions : []
  const volume = regions.reduce((sum, region) => sum + (region ? areaOf(region) : 0), 0)
  // Allows a deviation of 10 ** -1.5 / 2, about 1.6 percent. Slices 5 and 35 hold one voxel each
  // beside 97 in the next slice, so they are left out as noise.
  expect(volume / ((4 / 3) * Math.PI * radius ** 3)).toBeCloseTo(1, 1.5)
  // The ball spans 5 to 35 in the box, and the corner adds 10 and 20.
  expect(cellsOf(regions[20]!)).toMatchObject({ x: 15, y: 25, width: 31, height: 31 })
})
