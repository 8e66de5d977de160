/*
 * Moves small slices by shifts from a real tilt plan or given by hand, and compares whole rows of
 * the result, including those that the slice only partly covers.
 */
import { expect, test } from 'vitest'
import { planGantryTiltCorrection } from '#shared/geometry/slices/tilt-plan.ts'
import { resampleSlice, type SliceToMove } from './resample-slice.ts'

/** Three slices of 4 × 4 pixels, each half a pixel further down than the one before. */
const plan = planGantryTiltCorrection(
  [0, 1, 2].map((z) => ({ ipp: [0, z / 2, z], iop: [1, 0, 0, 0, 1, 0], pixelSpacing: [1, 1], rows: 4, columns: 4 })),
)
if (!plan.ok) throw new Error(plan.reason)

/** Rows of one value each. */
const rowsOf = (...values: number[]) => values.flatMap((value) => [value, value, value, value])
const move = (z: number, changes: Partial<SliceToMove> = {}) =>
  [...resampleSlice({
    grid: plan, shift: plan.shifts[z]!, columns: 4, pixels: Int16Array.from(rowsOf(10, 20, 31, 40)), fill: -9, type: 'Int16Array',
    ...changes,
  })]

test('a slice comes to its place between whole pixels, with the fill value around it', () => {
  expect(move(0)).toEqual(rowsOf(10, 20, 31, 40, -9))
  // Half a pixel down, each row is the mean of two, and the fill value takes part at both ends:
  // (-9 + 10) / 2 = 0.5 is rounded to 1, (40 - 9) / 2 = 15.5 to 16.
  expect(move(1)).toEqual(rowsOf(1, 15, 26, 36, 16))
  expect(move(2)).toEqual(rowsOf(-9, 10, 20, 31, 40))
})

// The first shift is within 0.01 of whole pixels, so values are copied unblended. In the second,
// the first column is -9 + 0.75 × 29 = 12.75, rounded to 13.
test.each([
  ['2 pixels to the right and 1 up', 2.004, -0.996, [-9, -9, 20, 20]],
  ['between two columns', 0.25, -1, [13, 20, 20, 20]],
])('a shift of %s', (_, shiftCol, shiftRow, firstRow) => {
  expect(move(0, { shift: { shiftCol, shiftRow } }).slice(0, 4)).toEqual(firstRow)
})

test('fractions stay where whole numbers would lose them', () => {
  const fractions = { pixels: Float32Array.from(rowsOf(-0.75, -0.5, -0.25, 0)), fill: -1, type: 'Float32Array' } as const
  expect(move(1, fractions)).toEqual(rowsOf(-0.875, -0.625, -0.375, -0.125, -0.5))
})
