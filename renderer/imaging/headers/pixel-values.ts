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

/** What turned, or would turn, stored values into those of the modality. */
export function rescaleOf(image: Types.IImage): Rescale {
  const parameters = image.preScale?.scalingParameters
  return { slope: parameters?.rescaleSlope ?? image.slope, intercept: parameters?.rescaleIntercept ?? image.intercept }
}

/** Decoding already rescales most images; where it did not, the cached pixels are the stored ones. */
export function isRescaled(image: Types.IImage): boolean {
  return image.preScale?.scaled === true
}

function unitOfImage(imageId: ImageId, image: Types.IImage): string {
  const modality = textOf(headerOfImage(imageId)?.Modality).toUpperCase()
  return toolUtilities.getPixelValueUnits(modality, imageId, {
    isPreScaled: isRescaled(image),
    isSuvScaled: image.preScale?.scalingParameters?.suvbw !== undefined,
  })
}

/** Whole column and row, from 0. Nothing while the image is not decoded, or outside it. */
export function pixelValueAt(imageId: ImageId, column: number, row: number): PixelValue | undefined {
  const image = cache.getImage(imageId)
  if (!image || column < 0 || row < 0 || column >= image.columns || row >= image.rows) return undefined
  const voxel: unknown = image.voxelManager?.getAtIJKPoint([column, row, 0])
  const unit = unitOfImage(imageId, image)
  if (image.color) return { value: Number(Array.isArray(voxel) || ArrayBuffer.isView(voxel) ? (voxel as unknown as number[])[0] : voxel), unit }
  if (typeof voxel !== 'number' || !Number.isFinite(voxel)) return undefined
  const { slope, intercept } = rescaleOf(image)
  if (!isRescaled(image)) return { value: voxel * slope + intercept, stored: voxel, unit }
  const suv = image.preScale?.scalingParameters?.suvbw ?? 1
  return { value: voxel, stored: Math.round((voxel / suv - intercept) / slope), unit }
}
