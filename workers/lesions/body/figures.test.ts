/*
 * Checks diameters, the pixels that drawn and painted shapes hold, voxel counts at a surface, and
 * the division into parts. Small helpers build regions from a size or from rows of characters and
 * put them on numbered slices, so that the expected figures can be counted by hand. The drawing
 * test instead compares with circles worked out pixel by pixel.
 */
import { expect, test } from 'vitest'
import { withPolygon, withStroke } from '../drawing/draw.ts'
import { regionOf, type Region } from '../region.ts'
import { bodyFiguresOf } from './body-figures.ts'
import type { LesionSlice } from './body.ts'
import { diametersOf } from './diameters.ts'
import { pixelsOf } from './pixels.ts'
import { partsOf, type LesionPart } from './parts.ts'

/**
 * Position and size count cells, not pixels: with x 81, width 3 and resolution 8, cells 81 to 83
 * all lie in pixel 10.
 */
const block = (width: number, height: number, at: Partial<Region> = {}): Region =>
  ({ x: 10, y: 10, width, height, resolution: 1, runs: [width * height], startsWithOne: true, ...at })

/**
 * All rows must be as long as the first, since they are joined into one array.
 */
const drawn = (...rows: string[]): Region =>
  regionOf({ x: 4, y: 2, width: rows[0]!.length, height: rows.length, resolution: 1, inside: Uint8Array.from(rows.join(''), (cell) => (cell === '#' ? 1 : 0)) })!

const onSlices = (regions: Record<number, Region>): LesionSlice[] => Object.entries(regions).map(([slice, region]) => ({ slice: Number(slice), region }))

// Lengths run between pixel middles, so ten pixels of 0.5 mm measure 4.5 mm. Height counts whole
// slices of 2 mm: slices 3 to 8 make 12. Of two equal areas the lower slice stays, because only a
// larger one replaces it.
test.each<[string, Record<number, Region>, [column: number, row: number], [major: number, minor: number, height: number]]>([
  ['one pixel', { 3: block(1, 1) }, [1, 1], [0, 0, 2]],
  ['a few cells within one pixel', { 3: block(3, 3, { x: 81, y: 81, resolution: 8 }) }, [1, 1], [0, 0, 2]],
  ['a line of ten pixels', { 3: block(10, 1) }, [0.5, 1], [4.5, 0, 2]],
  ['a square, as wide across as it is long', { 3: block(10, 10) }, [1, 1], [9 * Math.SQRT2, 9 * Math.SQRT2, 2]],
  ['the lower of two equal slices, and all between them', { 8: block(2, 8), 3: block(16, 1) }, [1, 1], [15, 0, 12]],
  ['the slice with most of it', { 3: block(2, 1), 4: block(10, 1), 5: block(2, 2) }, [1, 1], [9, 0, 6]],
  ['high pixels', { 1: block(2, 5) }, [1, 3], [Math.hypot(1, 12), 24 / Math.hypot(1, 12), 2]],
])('diameters of %s', (_, regions, [column, row], [majorMm, minorMm, heightMm]) => {
  const found = diametersOf(onSlices(regions), { column, row, slice: 2 })!
  expect(found.majorMm).toBeCloseTo(majorMm)
  expect(found.minorMm).toBeCloseTo(minorMm)
  expect(found.heightMm).toBe(heightMm)
})

test.each([['in the image', 128], ['across its border', 12]])('a line drawn %s holds the pixels whose middle it encloses, and the brush each that it touches', (_, column) => {
  const image = { rows: 256, columns: 256, pixelSpacing: [0.5, 0.5] } as const
  // The polygon cuts at most 0.003 pixels into the circle. No squared distance of a pixel middle
  // lies between 398.5 and 400.5, so both enclose the same pixels.
  const circle = Array.from({ length: 180 }, (_, at) => [column + 20 * Math.cos((at * Math.PI) / 90), 128 + 20 * Math.sin((at * Math.PI) / 90)] as const)
  const line = withPolygon(undefined, circle, 'add', image)!
  const dab = withStroke(undefined, { from: [column, 128], to: [column, 128], diameterMm: 20 }, 'add', image)!
  const pixels = (isInside: (x: number, y: number) => boolean) =>
    Array.from({ length: 256 ** 2 }, (_, at) => isInside(at % 256, Math.floor(at / 256))).filter(Boolean).length
  const count = (region: Region) => pixelsOf(region).inside.reduce((sum, pixel) => sum + pixel, 0)
  expect(count(line)).toBe(pixels((x, y) => Math.hypot(x + 0.5 - column, y + 0.5 - 128) < 20))
  // The offset from the centre to the closest point of a pixel: for centre 128, pixel 147 gives
  // 19.
  const nearest = (from: number, middle: number) => Math.max(from, Math.min(middle, from + 1)) - middle
  expect(Math.abs(count(dab) - pixels((x, y) => Math.hypot(nearest(x, column), nearest(y, 128)) < 20))).toBeLessThanOrEqual(8)
  const spacing = { column: 0.5, row: 0.5, slice: 1 }
  // The circle is 20 mm across. The line holds only middles within it, while the brush also takes
  // pixels whose middles lie beyond.
  expect(diametersOf([{ slice: 1, region: line }], spacing)!.majorMm).toBeLessThan(20)
  expect(diametersOf([{ slice: 1, region: dab }], spacing)!.majorMm).toBeGreaterThan(20)
})

test('a body tells how many voxels its surface has inside and around it', () => {
  // Slice 5 is filled in, which makes 3 times 9 voxels. On each slice 8 pixels lie at the edge and
  // 12 adjoin the block, hence 24 and 36.
  expect(bodyFiguresOf({ slices: onSlices({ 4: block(3, 3), 6: block(3, 3) }), image: { rows: 50, columns: 50 } })).toEqual({ voxels: 27, inner: 24, outer: 36, step: [1, 1, 1] })
  // There is nothing to gain beyond the edge of the image.
  expect(bodyFiguresOf({ slices: onSlices({ 4: block(3, 3, { x: 0 }) }), image: { rows: 50, columns: 50 } })).toMatchObject({ voxels: 9, inner: 7, outer: 9 })
})

const square = drawn('#########', '#########', '#########', '#########')
/**
 * Both cores grow into the bridge at once. The left one comes first in the queue and takes the
 * middle pixel, so the parts get 20 + 2 and 15 + 1.
 */
const bridged = drawn('####...###', '####...###', '##########', '####...###', '####...###')

const partsIn = (regions: Record<number, Region>) => partsOf(onSlices(regions), () => {})!.map(({ voxels, core }: LesionPart) => [voxels, core])

// If no part has a core, the sizes of the thin parts serve as cores.
test.each<[string, Record<number, Region>, [voxels: number, core: number][]]>([
  ['one block on slices with others between them', { 10: square, 14: square }, [[72, 28]]],
  ['two that a thin bridge joins', { 1: bridged }, [[22, 7], [16, 4]]],
  ['a speck beside a block', { 1: drawn('###.', '###.', '###.', '...#') }, [[9, 1], [1, 0]]],
  ['thin ones alone', { 1: drawn('##.', '...', '###') }, [[3, 3], [2, 2]]],
  ['a thin fringe that is larger than the core', { 1: drawn('###.########', '###.........', '###.........') }, [[9, 1], [8, 0]]],
])('parts of %s', (_, regions, expected) => {
  expect(partsIn(regions)).toEqual(expected)
})

test('parts have the fine edges of what was drawn', () => {
  const fine: Region = block(40, 40, { x: 83, y: 83, resolution: 8 })
  const other: Region = block(30, 30, { x: 163, y: 83, resolution: 8 })
  const inside = new Uint8Array(110 * 40)
  for (let row = 0; row < 40; row++) {
    inside.fill(1, row * 110, row * 110 + 40)
    if (row < 30) inside.fill(1, row * 110 + 80, row * 110 + 110)
  }
  const both = regionOf({ x: 83, y: 83, width: 110, height: 40, resolution: 8, inside })!
  // Parts are told apart by whole pixels, here columns 10 to 15 and 20 to 24, yet each keeps its
  // cells at resolution 8.
  expect(partsOf([{ slice: 2, region: both }], () => {})!.map(({ slices }) => slices)).toEqual([[{ slice: 2, region: fine }], [{ slice: 2, region: other }]])
})
