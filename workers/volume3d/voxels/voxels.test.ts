/*
 * Checks the numeric steps that prepare volume voxels for drawing, on arrays small enough to work
 * out by hand. Most cases fill an array, let a function change it in place and compare the outcome
 * with literal numbers. Smoothing and cutting hand back iterables and do their work while these
 * are read, so a case has to run them to the end before it looks at the array. Cutting and lesion
 * cases share helpers that build a grid of unit spacing, a camera and square regions.
 */
import type { VolumeGrid } from '#shared/geometry/volume-grid.ts'
import type { Voxels } from '#shared/images/voxel-type.ts'
import { expect, it } from 'vitest'
import { addToBlocks, blocksOf, coarseLayers, distances } from './blocks.ts'
import { cutBlocks, cutting, maskOf, takesTissue } from './cut.ts'
import { writeHalfFloats } from './half-floats.ts'
import { markLesions } from './lesion-bodies.ts'
import { regionOf } from '../../lesions/region.ts'
import { smoothing } from '../../smooth-voxels.ts'
import { scaleSignal, turnOver } from './voxel-store.ts'

const grid = (columns: number, rows: number, slices: number): VolumeGrid => ({
  columns, rows, slices, origin: [0, 0, 0], spacing: [1, 1, 1], direction: [[1, 0, 0], [0, 1, 0], [0, 0, 1]],
})

it.each<[Voxels, readonly number[]]>([
  [Int16Array.of(0, 4, 0), [1, 2, 1]],
  [Int16Array.of(0, 1, 0), [0, 1, 0]],
  [Int16Array.of(0, -1, 0), [0, 0, 0]],
  [Float32Array.of(0, 1, 0), [0.25, 0.5, 0.25]],
  [Int16Array.of(7), [7]],
])('smooths %o to %o, along each direction alike', (voxels, expected) => {
  for (const dimensions of [[voxels.length, 1, 1], [1, voxels.length, 1], [1, 1, voxels.length]] as const) {
    // Each direction needs its own copy, or the second would smooth what the first has already
    // smoothed.
    const copy = voxels.slice() as Voxels
    expect([...smoothing(copy, dimensions)]).not.toEqual([])
    expect([...copy]).toEqual(expected)
  }
})

it('keeps values as the graphics card holds them', () => {
  const halves = (voxels: Voxels) => {
    const written = new Uint16Array(voxels.length)
    writeHalfFloats(voxels, written)
    return [...written]
  }
  expect(halves(Int16Array.of(0, 1, -1024, 2047))).toEqual([0, 0x3c00, 0xe400, 0x67ff])
  // 65,535 is held at 65,504, which is 0x7bff. Unclamped, it would round up to 0x7c00, which
  // stands for infinity.
  expect(halves(Uint16Array.of(65_535))).toEqual([0x7bff])
  // 2 ** -23 is too small for a normal half float. It is stored as 2 steps of 2 ** -24.
  expect(halves(Float32Array.of(0.5, 2 ** -23))).toEqual([0x3800, 2])
})

it.each([400_000, 4e-4])('holds an MR signal of up to %d', (strongest) => {
  const voxels = Float32Array.of(0, strongest / 2, strongest, NaN, -Infinity)
  scaleSignal(voxels)
  expect([...voxels]).toEqual([0, 2048, 4096, 0, 0])
})

it('turns an image over in which the lowest values are white', () => {
  // 0 becomes 1000 - 0 - 32,768 = -31,768. Results stay between the old lowest and highest value,
  // so they still fit into 16 bits.
  const voxels = Int16Array.of(-32_768, 0, 1000)
  turnOver(voxels)
  expect([...voxels]).toEqual([1000, -31_768, -32_768])
})

it('knows how far it is to what can be seen, also where that touches the next block', () => {
  const shape = grid(40, 8, 8)
  const blocks = blocksOf(shape)
  for (let slice = 0; slice < 8; slice++) {
    const voxels = new Int16Array(320)
    // Column 16 is the first of the third block, so the second block also counts as distance 0. A
    // value must exceed the limit: 500 is seen at 499 but not at 500.
    if (slice === 3) voxels[16] = 500
    addToBlocks(blocks, voxels, slice, shape)
  }
  expect([...distances(blocks, 499)]).toEqual([1, 0, 0, 1, 2])
  expect([...distances(blocks, 500)].every((away) => away > 5)).toBe(true)
})

it('makes a coarser volume of means, also of what is left at its ends', () => {
  const coarse = coarseLayers(grid(5, 4, 6))
  // Means cover up to 4 voxels each way. Columns 0 to 3 average 15 and slices 0 to 3 average 1.5,
  // giving 16.5; the last column alone gives 41.5. Slices 4 and 5 form the second layer.
  for (let slice = 0; slice < 6; slice++) coarse.add(Int16Array.from({ length: 20 }, (_, at) => (at % 5) * 10 + slice), slice)
  expect(coarse.layers.map((layer) => [...layer])).toEqual([[16.5, 41.5], [19.5, 44.5]])
})

/** The camera sees the volume from the front with 1 px for each mm: columns run to the right, slices upwards. */
const eye = { centre: [4.5, 4.5, 4.5], normal: [0, -1, 0], up: [0, 0, 1], height: 10 } as const

it('cuts what lies behind the loop, however deep, and counts each voxel once', () => {
  const shape = grid(10, 10, 10)
  const removed = new Uint8Array(1000)
  const loop = [[2, 1], [5, 1], [5, 3], [2, 3]] as const
  const count = (outline: typeof loop) => [...cutting(removed, shape, maskOf(outline, 10, 10), eye)].reduce((sum, each) => sum + each, 0)
  expect(count(loop)).toBe(3 * 2 * 10)
  // The reversed outline encloses the same pixels, but their voxels are already marked as removed,
  // so nothing is counted.
  expect(count(loop.toReversed() as unknown as typeof loop)).toBe(0)
  const places = [...removed.keys()].filter((at) => removed[at] === 1)
  expect(new Set(places.map((at) => at % 10))).toEqual(new Set([2, 3, 4]))
  expect(new Set(places.map((at) => Math.floor(at / 100)))).toEqual(new Set([7, 8]))
})

it('knows a loop over air, or over what was cut away already, from one that takes tissue', () => {
  const shape = grid(10, 10, 10)
  // Index 853 is slice 8, row 5, column 3.
  const voxels = new Int16Array(1000).fill(-990)
  // It is seen 3 px from the left and 1 px from above, in the middle of the body.
  voxels[853] = 40
  const takes = (left: number, removed?: Uint8Array) =>
    takesTissue({ grid: shape, voxels, removed }, { outline: [[left, 0], [left + 3, 0], [left + 3, 9], [left, 9]], eye, width: 10, height: 10, grid: shape }, 0)
  expect([takes(1), takes(5), takes(1, new Uint8Array(1000).fill(1))]).toEqual([true, false, false])
})

it('leaves out the blocks whose middle lies in a loop, until their voxels are cut', () => {
  const shape = grid(40, 8, 20)
  const outline = [[4, 0], [21, 0], [21, 9], [4, 9]] as const
  // The third block spans columns 16 to 23 and the loop ends at 21, yet the whole block is left
  // out because its middle is inside.
  const blocks = cutBlocks(shape, [{ outline, eye: { ...eye, centre: [20, 4, 10], height: 20 }, width: 40, height: 20, grid: shape }])
  // Five blocks stand side by side, in three layers. The loop lies around the middle of two blocks in the upper two.
  expect([...blocks]).toEqual([0, 0, 0, 0, 0, 0, 1, 1, 0, 0, 0, 1, 1, 0, 0])
})

it('cuts the same tissue in an upright volume as in the leaning one on which the loop was drawn', () => {
  const shape = grid(10, 10, 10)
  const removed = new Uint8Array(1000)
  const loop = maskOf([[2, 1], [5, 1], [5, 3], [2, 3]], 10, 10)
  for (const _ of cutting(removed, shape, loop, eye, { ...shape, lean: [0.5, 0, 0] })) continue
  const columnsOf = (slice: number) => [...removed.subarray(slice * 100, slice * 100 + 10).keys()].filter((at) => removed[slice * 100 + at] === 1)
  // An upright volume would lose columns 2 to 4. The lean moves them by one column on slice 7 and
  // by two on slice 8.
  expect([7, 8].map(columnsOf)).toEqual([[3, 4, 5], [4, 5, 6]])
})

/** A square region, with a square hole if there are four numbers. */
function square(from: number, to: number, holeFrom = 0, holeTo = 0) {
  // The upper bound is excluded, so the default hole from 0 to 0 is empty.
  const within = (at: number, low: number, high: number) => at >= low && at < high
  const isInside = (x: number, y: number) => within(x, from, to) && within(y, from, to) && !(within(x, holeFrom, holeTo) && within(y, holeFrom, holeTo))
  return regionOf({ x: 0, y: 0, width: 30, height: 30, resolution: 1, inside: Uint8Array.from({ length: 900 }, (_, at) => Number(isInside(at % 30, Math.floor(at / 30)))) })!
}

it('makes a body of a lesion on a single slice, with its hole, and knows two of them apart', () => {
  const marks = markLesions([[{ slice: 5, region: square(2, 16, 6, 12) }], [], [{ slice: 5, region: square(18, 22) }]], grid(30, 30, 10))!
  const at = (x: number, y: number, z: number) => {
    const index = (((z - marks.from[2]) * marks.size[1] + y - marks.from[1]) * marks.size[0] + x - marks.from[0]) * 2
    return [marks.coverageAndNumber[index]! > 127, marks.coverageAndNumber[index + 1]]
  }
  // The second lesion has no slices and yields no body, but the third still keeps number 2, its
  // place in the list.
  expect([at(4, 4, 5), at(9, 9, 5)[0], at(4, 4, 7)[0], at(20, 20, 5)]).toEqual([[true, 0], false, false, [true, 2]])
  expect(markLesions([[]], grid(3, 3, 3))).toBeUndefined()
})

it('goes on with a lesion where slices between its outlines have none', () => {
  const { from, size, coverageAndNumber } = markLesions([[{ slice: 8, region: square(4, 24) }, { slice: 4, region: square(10, 18) }]], grid(30, 30, 12))!
  const widthOn = (slice: number) => {
    const start = ((slice - from[2]) * size[1] + 14 - from[1]) * size[0]
    return Array.from({ length: size[0] }, (_, column) => coverageAndNumber[(start + column) * 2]!).filter((coverage) => coverage > 127).length
  }
  // Row 14 crosses both squares. The outlines are 8 and 20 wide, and the slices between widen
  // steadily although the higher slice is listed first.
  expect([4, 5, 6, 7, 8].map(widthOn)).toEqual([8, 12, 16, 18, 20])
})
