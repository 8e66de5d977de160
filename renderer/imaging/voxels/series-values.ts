/** The values that the images of a series hold between them. The toolkit keeps each image in the smallest type that fits it alone. */
import type { Types } from '@cornerstonejs/core'
import { VOXEL_ARRAYS, voxelTypeFor, type Voxels, type VoxelType } from '#shared/voxel-type.ts'
import { isRescaled, rescaleOf } from '../headers/pixel-values.ts'
import { giveWay } from './give-way.ts'
import { SegmentationCacheError } from './volume-errors.ts'

/** What turns the pixels of a decoded image into values of the modality; mostly they are already. */
export function pendingRescale(image: Types.IImage): { readonly slope: number; readonly intercept: number } {
  return isRescaled(image) ? { slope: 1, intercept: 0 } : rescaleOf(image)
}

export const isPending = ({ slope, intercept }: ReturnType<typeof pendingRescale>): boolean => slope !== 1 || intercept !== 0

export type SeriesValues = { readonly type: VoxelType; readonly lowest: number }

export function valuesOf(images: readonly Types.IImage[]): SeriesValues {
  let [lowest, highest, areWhole] = [Infinity, -Infinity, true]
  for (const image of images) {
    const { slope, intercept } = pendingRescale(image)
    for (const pixel of [image.minPixelValue, image.maxPixelValue]) {
      lowest = Math.min(lowest, pixel * slope + intercept)
      highest = Math.max(highest, pixel * slope + intercept)
    }
    areWhole &&= Number.isInteger(slope) && Number.isInteger(intercept) && !(image.getPixelData() instanceof Float32Array)
  }
  return { type: voxelTypeFor(lowest, highest, areWhole), lowest }
}

export function newVoxels(type: VoxelType, length: number): Voxels {
  try {
    return new VOXEL_ARRAYS[type](length)
  } catch (error) {
    throw new SegmentationCacheError(undefined, { cause: error })
  }
}

/** All slices behind each other in one new array; a place without an image gets the lowest value. */
export async function copyVoxels(
  images: readonly (Types.IImage | undefined)[],
  sliceLength: number,
  { type, lowest }: SeriesValues,
  signal: AbortSignal,
): Promise<Voxels> {
  const voxels = newVoxels(type, images.length * sliceLength)
  for (const [index, image] of images.entries()) {
    const slice = voxels.subarray(index * sliceLength, (index + 1) * sliceLength)
    const rescale = image && pendingRescale(image)
    if (!image || !rescale) slice.fill(lowest)
    else if (!isPending(rescale)) slice.set(image.getPixelData())
    else for (const [at, pixel] of image.getPixelData().entries()) slice[at] = pixel * rescale.slope + rescale.intercept
    await giveWay(signal)
  }
  return voxels
}
