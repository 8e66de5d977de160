/** Reads single pixel values of an image. Every feature reads them here. */
import { cache, type Types } from '@cornerstonejs/core'
import type { ImageId } from './image-id.ts'
import { valueUnitOf } from './value-unit.ts'

export type PixelValue = {
  /** The value after the modality's rescale. Absent where the pixel has a colour. */
  readonly value?: number
  /** The value as the file stores it. Colour images have none. */
  readonly stored?: number
  /** The unit of `value`, as `valueUnitOf` tells it. */
  readonly unit: string
}

export type StoredPixelValues = {
  /** Where the stored values cannot be computed back from the pixels, the image keeps them here. */
  readonly stored?: ArrayLike<number>
  /** Set where the stored values are no whole numbers. */
  readonly storesFractions?: boolean
}

/** The value that the file stores for a pixel, given its number in the image and its value after the modality's rescale. */
export function storedValueOf(image: Types.IImage, index: number, value: number): number {
  const { stored, storesFractions = false } = image as StoredPixelValues
  const computed = (value - image.intercept) / image.slope
  return stored?.[index] ?? (storesFractions ? computed : Math.round(computed))
}

/** The value of a voxel in the toolkit's memory, which already holds values of the modality. In colour, the red part. */
export const valueOfVoxel = (voxel: unknown): number => (typeof voxel === 'number' ? voxel : Number((voxel as ArrayLike<number>)?.[0]))

/** The least and the greatest of the channels of a voxel, which has only one unless the image is stored in colour. */
export function channelsOf(voxel: unknown): readonly [least: number, greatest: number] {
  if (typeof voxel === 'number') return [voxel, voxel]
  const { 0: red = NaN, 1: green = red, 2: blue = red } = (voxel ?? {}) as ArrayLike<number>
  return [Math.min(red, green, blue), Math.max(red, green, blue)]
}

/**
 * As far apart, of 255, may the channels of a grey lie that was stored as brightness and colour: each of these is rounded to
 * a whole number. No eye sees that as a colour.
 */
const SPREAD_OF_GREYS = 3

export const isColour = ([least, greatest]: readonly [least: number, greatest: number]): boolean => greatest - least > SPREAD_OF_GREYS

/** Takes whole columns and rows, from 0. Answers undefined outside the image, and while the image is not decoded. */
export function pixelValueAt(imageId: ImageId, column: number, row: number): PixelValue | undefined {
  const image = cache.getImage(imageId)
  if (!image || column < 0 || row < 0 || column >= image.columns || row >= image.rows) return undefined
  const voxel: unknown = image.voxelManager?.getAtIJKPoint([column, row, 0])
  const unit = valueUnitOf(imageId)
  const value = valueOfVoxel(voxel)
  if (image.color) return isColour(channelsOf(voxel)) ? { unit } : { value, unit }
  if (typeof voxel !== 'number' || !Number.isFinite(voxel)) return undefined
  const stored = storedValueOf(image, row * image.columns + column, voxel)
  const exact = stored * image.slope + image.intercept
  return { value: Math.fround(exact) === voxel ? exact : value, stored, unit }
}
