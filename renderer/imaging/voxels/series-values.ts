/**
 * The type that holds the values of all images of a series, and the value that is black on all of them. Images may differ in
 * their own types.
 */
import type { Types } from '@cornerstonejs/core'
import { VOXEL_ARRAYS, voxelTypeFor, type Voxels, type VoxelType } from '#shared/images/voxel-type.ts'
import { SegmentationCacheError } from './volume-errors.ts'

export type SeriesValues = { readonly type: VoxelType; readonly black: number }

export function valuesOf(images: readonly Types.IImage[]): SeriesValues {
  let [lowest, highest, areWhole] = [Infinity, -Infinity, true]
  for (const image of images) {
    lowest = Math.min(lowest, image.minPixelValue)
    highest = Math.max(highest, image.maxPixelValue)
    areWhole &&= !(image.getPixelData() instanceof Float32Array)
  }
  return { type: voxelTypeFor(lowest, highest, areWhole), black: images[0]?.invert ? highest : lowest }
}

export function newVoxels(type: VoxelType, length: number): Voxels {
  try {
    return new VOXEL_ARRAYS[type](length)
  } catch (error) {
    throw new SegmentationCacheError(undefined, { cause: error })
  }
}
