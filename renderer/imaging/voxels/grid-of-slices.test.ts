import { expect, it } from 'vitest'
import type { SliceGeometry } from '#shared/geometry/slices/tilt-plan.ts'
import { gridOfSlices } from './grid-of-slices.ts'

const slice = (z: number, changes: Partial<SliceGeometry> = {}): SliceGeometry => ({
  ipp: [-5, 0, z], iop: [1, 0, 0, 0, 1, 0], pixelSpacing: [2, 0.5], rows: 10, columns: 20, ...changes,
})

it('is laid over the slices from the lowest to the highest, in whatever order they come', () => {
  expect(gridOfSlices([slice(3), slice(0), slice(6)])).toEqual({
    order: [1, 0, 2],
    grid: {
      columns: 20, rows: 10, slices: 3, origin: [-5, 0, 0], spacing: [0.5, 2, 3], direction: [[1, 0, 0], [0, 1, 0], [0, 0, 1]],
    },
  })
})

it('has the middle of a tilted series where it was taken', () => {
  const slices = [0, 1, 2].map((z) => slice(z, { ipp: [-5, z * 4, z] }))
  expect(gridOfSlices(slices)?.grid.origin).toEqual([-5, 4, 0])
})

it.each([
  ['one slice', [slice(0)]],
  ['a missing slice', [slice(0), slice(1), slice(3), slice(4)]],
  ['three images at each place', [0, 0, 0, 1, 1, 1].map((z) => slice(z))],
  ['slices of two sizes', [slice(0), slice(1, { rows: 11 })]],
  ['slices of which one shows twice as much', [slice(0), slice(1), slice(2, { pixelSpacing: [4, 1] })]],
  ['slices of which one lies beside the others', [slice(0), slice(1, { ipp: [-15, 0, 1] }), slice(2)]],
  ['slices that cross', [slice(0), slice(1, { iop: [1, 0, 0, 0, 0, 1] })]],
])('is not to be had for %s', (_, slices) => {
  expect(gridOfSlices(slices)).toBeUndefined()
})
