import { expect, test } from 'vitest'
import type { Vector3 } from '#shared/geometry/vectors.ts'
import { isInColour, readValues } from './region-values.ts'
import type { VoxelGrid } from './voxel-grid.ts'

/** The value of each voxel tells its place: 123 is that of column 1, row 2 and slice 3. Between two slices lie the values between. */
const grid: VoxelGrid = { size: [9, 9, 9], imageId: undefined, toVoxel: (point) => point, valueAt: (i, j, k) => 100 * i + 10 * j + k }

test.each<[string, readonly Vector3[], readonly number[]]>([
  ['along the slices', [[0.5, 0.5, 3], [2.5, 0.5, 3], [2.5, 2.5, 3], [0.5, 2.5, 3]], [113, 123, 213, 223]],
  ['across them', [[4, 0.5, 0.5], [4, 2.5, 0.5], [4, 2.5, 2.5], [4, 0.5, 2.5]], [411, 412, 421, 422]],
  ['that rises with its rows', [[0.5, 0.5, 0.25], [1.5, 0.5, 0.25], [1.5, 6.5, 3.25], [0.5, 6.5, 3.25]], [110.5, 121, 131.5, 142, 152.5, 163]],
  ['that falls with its columns', [[0.5, 0.5, 6], [4.5, 0.5, 4], [4.5, 1.5, 4], [0.5, 1.5, 6]], [115.75, 215.25, 314.75, 414.25]],
])('a region on a plane %s holds the voxels of that plane', (_, outline, expected) => {
  const found: number[] = []
  readValues({ outline, grid, imageOrVolume: '' }, (values) => void found.push(...Array.from(values)))
  expect(found.toSorted((a, b) => a - b)).toEqual(expected)
})

test('a region is in colour if one of its pixels is, and not merely rounded', () => {
  const colours = { ...grid, channelsAt: (column: number) => [10, column === 4 ? 14 : 13] as const }
  const upTo = (column: number) => isInColour({ outline: [[0, 0, 0], [column, 0, 0], [column, 3, 0], [0, 3, 0]], grid: colours, imageOrVolume: '' })
  expect([upTo(3.5), upTo(4.5)]).toEqual([false, true])
})
