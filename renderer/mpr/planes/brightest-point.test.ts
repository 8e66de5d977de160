/*
 * Checks which point brightestPointAlongRay picks within a slab, also for inverted values and for
 * a miss.
 */
import { expect, it } from 'vitest'
import { brightestPointAlongRay } from './brightest-point.ts'

/** 4 x 4 x 20 voxels of 1 x 1 x 2 mm, all 0 but two. */
const slices = Array.from({ length: 20 }, () => new Int16Array(16))
// Index 5 is column 1, row 1. Slices 9 and 10 lie at z 18 and 20, slice 15 at 30.
slices[9]![5] = 100
slices[10]![5] = 100
slices[15]![5] = 900
const volume = {
  slices, isInverted: false,
  grid: { columns: 4, rows: 4, slices: 20, origin: [0, 0, 0], spacing: [1, 1, 2], direction: [[1, 0, 0], [0, 1, 0], [0, 0, 1]] },
} as const

// From z 20, a slab of 10 mm covers 15 to 25, where the two equal voxels have their middle at 19.
// One of 30 mm reaches 35.
it.each([
  ['the middle of what is brightest in the slab, never what lies behind it', 10, 19],
  ['more in a thicker one', 30, 30],
])('finds %s', (_, thickness, z) => {
  expect(brightestPointAlongRay(volume, [1, 1, 20], [0, 0, -1], thickness)).toEqual([1, 1, expect.closeTo(z, 0)])
})

it('finds what people see as the brightest where white stands for the lowest values', () => {
  const inverted = { ...volume, isInverted: true, slices: slices.map((slice) => slice.map((value) => -value)) }
  expect(brightestPointAlongRay(inverted, [1, 1, 20], [0, 0, -1], 10)).toEqual([1, 1, expect.closeTo(19, 0)])
})

it('finds nothing beside the volume', () => {
  expect(brightestPointAlongRay(volume, [9, 9, 20], [0, 0, 1], 10)).toBeUndefined()
})
