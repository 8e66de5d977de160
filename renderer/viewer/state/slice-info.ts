import { headerOfImage, numbersOf, pixelSpacingOfImage, ultrasoundDisplaySpacing, type ImageId } from '../../imaging/index.ts'
import { isCalibrated } from '../../tools/index.ts'

export type SliceInfo = {
  readonly sliceThickness?: number
  /** The distance from row to row and from column to column, in mm. Absent if the file does not say it. */
  readonly pixelSpacing?: readonly [number, number]
  /** Neither the file nor the user has said how large a pixel is. */
  readonly ultrasoundUncalibrated?: true
  readonly rows?: number
  readonly columns?: number
}

export function readSliceInfo(imageId: ImageId | undefined): SliceInfo {
  const header = imageId && headerOfImage(imageId)
  if (!header) return {}
  const numberAt = (keyword: string) => numbersOf(header[keyword])[0]
  return {
    sliceThickness: numberAt('SliceThickness'),
    pixelSpacing: pixelSpacingOfImage(imageId),
    rows: numberAt('Rows'),
    columns: numberAt('Columns'),
    ...(ultrasoundDisplaySpacing(imageId).kind === 'uncalibrated' && !isCalibrated(imageId) && { ultrasoundUncalibrated: true }),
  }
}
