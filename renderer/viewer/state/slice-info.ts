import { headerOfImage, numbersOf, pixelSpacingOfImage, ultrasoundDisplaySpacing, type ImageId } from '../../imaging/index.ts'
import { CALIBRATED, calibrationFactor, isCalibrated } from '../../tools/index.ts'

export type SliceInfo = {
  readonly sliceThickness?: number
  /** The distance from row to row and from column to column, in mm. Absent if the file does not say it. */
  readonly pixelSpacing?: readonly [number, number]
  /** The same by the user's calibration, which all lengths on the image follow instead, and the mark that they bear. */
  readonly calibrated?: { readonly spacing: readonly [number, number]; readonly mark: string }
  /** The user has calibrated the image, whether or not the file says how large a pixel is. */
  readonly isCalibrated?: true
  /** Neither the file nor the user has said how large a pixel is. */
  readonly ultrasoundUncalibrated?: true
  readonly rows?: number
  readonly columns?: number
}

export function readSliceInfo(imageId: ImageId | undefined): SliceInfo {
  const header = imageId && headerOfImage(imageId)
  if (!header) return {}
  const numberAt = (keyword: string) => numbersOf(header[keyword])[0]
  const pixelSpacing = pixelSpacingOfImage(imageId)
  const factor = calibrationFactor(imageId)
  return {
    sliceThickness: numberAt('SliceThickness'),
    pixelSpacing,
    ...(pixelSpacing && factor && { calibrated: { spacing: [pixelSpacing[0] * factor, pixelSpacing[1] * factor], mark: CALIBRATED } }),
    rows: numberAt('Rows'),
    columns: numberAt('Columns'),
    ...(isCalibrated(imageId) ? { isCalibrated: true as const } : ultrasoundDisplaySpacing(imageId).kind === 'uncalibrated' && { ultrasoundUncalibrated: true }),
  }
}
