import type { ImageId } from '../headers/image-id.ts'
import { storedValueOf } from '../headers/pixel-values.ts'
import { decodeWithoutCaching } from './image-loader.ts'

/** The values of a grey image, row after row. */
export type ImageValues = {
  readonly columns: number
  readonly rows: number
  /** Values after the modality's rescale, such as HU. They are the memory of the image on screen, so nobody may change them. */
  readonly values: ArrayLike<number>
  /** The value of one pixel as the file stores it. */
  storedAt(index: number): number
}

/** Decodes the image if it is not in memory. An image in colour has no values. */
export async function imageValues(imageId: ImageId): Promise<ImageValues | undefined> {
  const image = await decodeWithoutCaching(imageId)
  if (image.color) return undefined
  const values = image.getPixelData()
  const { columns, rows } = image
  return { columns, rows, values, storedAt: (index) => storedValueOf(image, index, values[index]!) }
}
