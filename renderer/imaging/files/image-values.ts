import type { ImageId } from '../headers/image-id.ts'
import type { StoredPixelValues } from '../headers/pixel-values.ts'
import { decodeForOneLook } from './image-loader.ts'

/** Of a grey image, row after row. */
export type ImageValues = {
  readonly columns: number
  readonly rows: number
  /** After the modality's rescale: HU and the like. They are those of the image on screen; nobody may change them. */
  readonly values: ArrayLike<number>
  /** The same pixel as the file stores it. */
  storedAt(index: number): number
}

/** Whether or not the image is in memory. Nothing for colours. */
export async function imageValues(imageId: ImageId): Promise<ImageValues | undefined> {
  const image = await decodeForOneLook(imageId)
  if (image.color) return undefined
  const values = image.getPixelData()
  const { columns, rows, slope, intercept } = image
  const { stored } = image as StoredPixelValues
  return { columns, rows, values, storedAt: (index) => stored?.[index] ?? Math.round((values[index]! - intercept) / slope) }
}
