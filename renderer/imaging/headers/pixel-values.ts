/** The one reader of an image's pixel values. */
import { cache } from '@cornerstonejs/core'
import { utilities as toolUtilities } from '@cornerstonejs/tools'
import { textOf } from './header-values.ts'
import { headerOfImage } from './image-header.ts'
import type { ImageId } from './image-id.ts'

export type PixelValue = {
  /** After the modality's rescale. Of a colour image: the red part. */
  readonly value: number
  /** As the file stores it; absent in colour images. */
  readonly stored?: number
  /** 'HU' and the like; may be empty. */
  readonly unit: string
}

/** Of an image whose stored values went through a table. */
export type StoredPixelValues = { readonly stored?: ArrayLike<number> }

/** 'HU' and the like; may be empty, as for colours, whatever scanner they come from. */
export function valueUnitOf(imageId: ImageId): string {
  if (cache.getImage(imageId)?.color) return ''
  const modality = textOf(headerOfImage(imageId)?.Modality).toUpperCase()
  return toolUtilities.getPixelValueUnits(modality, imageId, { isPreScaled: true, isSuvScaled: false })
}

/** Decoding has turned the voxels into values of the modality. Of a colour image: the red part. */
export const valueOfVoxel = (voxel: unknown): number => (typeof voxel === 'number' ? voxel : Number((voxel as ArrayLike<number>)?.[0]))

/** Whole column and row, from 0. Nothing while the image is not decoded, or outside it. */
export function pixelValueAt(imageId: ImageId, column: number, row: number): PixelValue | undefined {
  const image = cache.getImage(imageId)
  if (!image || column < 0 || row < 0 || column >= image.columns || row >= image.rows) return undefined
  const voxel: unknown = image.voxelManager?.getAtIJKPoint([column, row, 0])
  const unit = valueUnitOf(imageId)
  const value = valueOfVoxel(voxel)
  if (image.color) return { value, unit }
  if (typeof voxel !== 'number' || !Number.isFinite(voxel)) return undefined
  const stored = (image as StoredPixelValues).stored?.[row * image.columns + column]
  return { value, stored: stored ?? Math.round((voxel - image.intercept) / image.slope), unit }
}
