import { expect, test } from 'vitest'
import type { Vector3 } from '#shared/geometry/vectors.ts'
import { beamOf, valueBetween, valueThrough } from './slab.ts'

/** The digits of each value tell where it is. */
const grid = { size: [5, 5, 5], imageId: undefined, toVoxel: (point: Vector3) => point, valueAt: (i: number, j: number, k: number) => 100 * i + 10 * j + k } as const

test.each<[string, place: Vector3, through: Vector3, mean: number, least: number, greatest: number]>([
  ['of three voxels', [2, 2, 2], [0, 0, 3], 222, 221, 223],
  ['that ends within voxels, which count by their share in it', [2, 2, 2.25], [0, 0, -2], 222.25, 221, 223],
  ['at the edge of the volume', [2, 2, 4], [0, 0, 3], 223.5, 223, 224],
  ['aslant', [2, 2, 2], [2, 0, 2], 222, 121, 323],
  ['beside the volume', [2, 2, 9], [0, 0, 3], NaN, NaN, NaN],
])('a slab %s', (_, place, through, mean, least, greatest) => {
  const shown = (['mean', 'least', 'greatest'] as const).map((shows) => valueThrough(grid, shows, place, beamOf(through)))
  expect(shown).toEqual([mean, least, greatest])
})

test('a slab that ends between two voxels, but for rounding, holds only the one', () => {
  for (const off of [-0.001, 0.001]) expect(valueThrough(grid, 'greatest', [2, 2, 2 + off], beamOf([0, 0, 1]))).toBe(222)
})

test.each<[string, axis: number, place: Vector3, value: number]>([
  ['in a layer', 2, [2, 2, 3], 223],
  ['in a layer but for rounding', 2, [2, 2, 2.999], 223],
  ['between two layers', 2, [2, 2, 2.25], 222.25],
  ['between two columns', 0, [1.5, 2, 2], 172],
  ['in the outer half of the last layer', 2, [2, 2, 4.4], 224],
  ['beside the volume', 2, [2, 2, 4.6], NaN],
])('a thin plane %s', (_, axis, place, value) => {
  expect(valueBetween(grid, axis, place)).toBe(value)
})
