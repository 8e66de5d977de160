/** Reads single pixel values of an image. Every feature reads them here. */
import { cache } from '@cornerstonejs/core'
import type { ImageId } from './image-id.ts'
import { valueUnitOf } from './value-unit.ts'

export type PixelValue = {
  /** The value after the modality's rescale. In a colour image, the red part. */
  readonly value: number
  /** The value as the file stores it. Colour images have none. */
  readonly stored?: number
  /** The unit of `value`, as `valueUnitOf` tells it. */
  readonly unit: string
}

/** An image whose stored values were mapped by a table keeps them here. */
export type StoredPixelValues = { readonly stored?: ArrayLike<number> }

/** The value of a voxel in the toolkit's memory, which already holds values of the modality. In colour, the red part. */
export const valueOfVoxel = (voxel: unknown): number => (typeof voxel === 'number' ? voxel : Number((voxel as ArrayLike<number>)?.[0]))

/** Takes whole columns and rows, from 0. Answers undefined outside the image, and while the image is not decoded. */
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
