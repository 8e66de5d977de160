import { expect, test } from 'vitest'
import type { Vector3 } from '#shared/geometry/vectors.ts'
import { readValues } from './region-values.ts'
import type { VoxelGrid } from './voxel-grid.ts'

/** Each voxel has its own place for its value: 123 is the one of column 1, row 2 and slice 3. */
const grid: VoxelGrid = { size: [9, 9, 9], imageId: undefined, toVoxel: (point) => point, valueAt: (i, j, k) => 100 * i + 10 * j + k }

test.each<[string, readonly Vector3[], readonly number[]]>([
  ['along the slices', [[0.5, 0.5, 3], [2.5, 0.5, 3], [2.5, 2.5, 3], [0.5, 2.5, 3]], [113, 123, 213, 223]],
  ['across them', [[4, 0.5, 0.5], [4, 2.5, 0.5], [4, 2.5, 2.5], [4, 0.5, 2.5]], [411, 412, 421, 422]],
  ['that rises with its rows', [[0.5, 0.5, 0.25], [1.5, 0.5, 0.25], [1.5, 6.5, 3.25], [0.5, 6.5, 3.25]], [111, 121, 132, 142, 153, 163]],
  ['that falls with its columns', [[0.5, 0.5, 6], [4.5, 0.5, 4], [4.5, 1.5, 4], [0.5, 1.5, 6]], [116, 215, 315, 414]],
])('a region on a plane %s holds the voxels of that plane', (_, outline, expected) => {
  const found: number[] = []
  readValues({ outline, grid, imageOrVolume: '' }, (values) => void found.push(...Array.from(values)))
  expect(found.toSorted((a, b) => a - b)).toEqual(expected)
})
