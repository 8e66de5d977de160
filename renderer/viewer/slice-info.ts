import { headerOfImage, numbersOf, pixelSpacingOfImage, ultrasoundDisplaySpacing, type ImageId } from '../imaging/index.ts'
import type { SliceInfo } from './series-loader.ts'

export function readSliceInfo(imageId: ImageId | undefined): SliceInfo {
  const header = imageId && headerOfImage(imageId)
  if (!header) return {}
  const numberAt = (keyword: string) => numbersOf(header[keyword])[0]
  return {
    sliceThickness: numberAt('SliceThickness'),
    sliceLocation: numberAt('SliceLocation'),
    pixelSpacing: pixelSpacingOfImage(imageId),
    rows: numberAt('Rows'),
    columns: numberAt('Columns'),
    ...(ultrasoundDisplaySpacing(imageId).kind === 'uncalibrated' && { ultrasoundUncalibrated: true }),
  }
}
