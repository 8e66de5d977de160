/** The one reader of an image's pixel values, the same before and after the image has been displayed. */
import { cache, type Types } from '@cornerstonejs/core'
import { utilities as toolUtilities } from '@cornerstonejs/tools'
import { headerOfImage, textOf } from './image-header.ts'
import type { ImageId } from './image-id.ts'

export type PixelValue = {
  /** After the modality's rescale. Of a colour image: the red part. */
  readonly value: number
  /** As the file stores it; absent in colour images. */
  readonly stored?: number
  /** 'HU' and the like; may be empty. */
  readonly unit: string
}

type Rescale = { readonly slope: number; readonly intercept: number }
const AS_IT_IS: Rescale = { slope: 1, intercept: 0 }

/** What turned, or would turn, stored values into those of the modality. */
export function rescaleOf(image: Types.IImage): Rescale {
  const parameters = image.preScale?.scalingParameters
  return { slope: parameters?.rescaleSlope ?? image.slope, intercept: parameters?.rescaleIntercept ?? image.intercept }
}

/** Decoding already rescales most images; where it did not, the cached pixels are the stored ones. */
export function isRescaled(image: Types.IImage): boolean {
  return image.preScale?.scaled === true
}

/** 'HU' and the like; may be empty. */
export function valueUnitOf(imageId: ImageId, image = cache.getImage(imageId)): string {
  const modality = textOf(headerOfImage(imageId)?.Modality).toUpperCase()
  return toolUtilities.getPixelValueUnits(modality, imageId, {
    isPreScaled: !image || isRescaled(image),
    isSuvScaled: image?.preScale?.scalingParameters?.suvbw !== undefined,
  })
}

/** One number for each pixel, and the modality's value already. */
export const isStoredAsShown = (image: Types.IImage): boolean => {
  const { slope, intercept } = isRescaled(image) ? AS_IT_IS : rescaleOf(image)
  return !image.color && slope === 1 && intercept === 0
}

/** From the voxels as they lie in memory to the modality's values. Of a colour image: the red part. */
export function toModalityValue(image: Types.IImage | undefined): (voxel: unknown) => number {
  const { slope, intercept } = image && !isRescaled(image) && !image.color ? rescaleOf(image) : AS_IT_IS
  return (voxel) => (typeof voxel === 'number' ? voxel * slope + intercept : Number((voxel as ArrayLike<number>)?.[0]))
}

/** Whole column and row, from 0. Nothing while the image is not decoded, or outside it. */
export function pixelValueAt(imageId: ImageId, column: number, row: number): PixelValue | undefined {
  const image = cache.getImage(imageId)
  if (!image || column < 0 || row < 0 || column >= image.columns || row >= image.rows) return undefined
  const voxel: unknown = image.voxelManager?.getAtIJKPoint([column, row, 0])
  const unit = valueUnitOf(imageId, image)
  const value = toModalityValue(image)(voxel)
  if (image.color) return { value, unit }
  if (typeof voxel !== 'number' || !Number.isFinite(voxel)) return undefined
  if (!isRescaled(image)) return { value, stored: voxel, unit }
  const { slope, intercept } = rescaleOf(image)
  const suv = image.preScale?.scalingParameters?.suvbw ?? 1
  return { value: voxel, stored: Math.round((voxel / suv - intercept) / slope), unit }
}
