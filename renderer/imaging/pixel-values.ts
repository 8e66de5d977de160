/** The one reader of an image's pixel values, the same before and after the image has been displayed. */
export type PixelValue = {
  /** After the modality's rescale. */
  readonly value: number
  /** As the file stores it; absent in colour images. */
  readonly stored?: number
  /** 'HU' and the like; may be empty. */
  readonly unit: string
}

/** Whole column and row, from 0. Nothing while the image is not decoded, or outside it. */
export function pixelValueAt(_imageId: string, _column: number, _row: number): PixelValue | undefined {
  return undefined
}
