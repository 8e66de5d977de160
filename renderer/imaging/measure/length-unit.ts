import { Enums, utilities } from '@cornerstonejs/metadata'
import type { Vector3 } from '#shared/geometry/vectors.ts'
import { headerOfImage } from '../headers/image-header.ts'
import type { ImageId } from '../headers/image-id.ts'
import { patientToPixel, pixelSpacingOfImage } from '../headers/pixel-geometry.ts'
import { liesOffScale } from '../headers/ultrasound-spacing.ts'

const { CalibrationTypes } = Enums

/** On a radiograph a length is that of the shadow on the detector, or was computed back from it. The unit says which. */
const MARKS: Readonly<Record<string, string>> = { [CalibrationTypes.PROJECTION]: ' Proj', [CalibrationTypes.ERMF]: ' ERMF' }

/** The unit of distances between points of the image. It is pixels where the file does not say how large these are. */
export function lengthUnitOf(imageId: ImageId): string {
  if (!pixelSpacingOfImage(imageId)) return 'px'
  const { type = '' } = utilities.calibratedPixelSpacingMetadataProvider.get('calibratedPixelSpacing', imageId) ?? {}
  return `mm${MARKS[type] ?? ''}`
}

type ToMeasure = {
  /** Distances between these points are in `unit`. */
  readonly points: readonly Vector3[]
  readonly unit: string
  /** Whether the user may tell the program how long a pixel is. */
  readonly takesCalibration: boolean
}

/**
 * What a drawing on an image is to be measured with. It is measured in pixels if any of it lies where the image's scale
 * does not hold.
 */
export function toMeasure(imageId: ImageId, points: readonly Vector3[]): ToMeasure {
  const header = headerOfImage(imageId) ?? {}
  const pixels = header.SequenceOfUltrasoundRegions ? points.map((point) => patientToPixel(imageId, point)!) : []
  if (pixels.some((pixel) => liesOffScale(header, pixel))) {
    return { points: pixels.map(([column, row]) => [column, row, 0]), unit: 'px', takesCalibration: false }
  }
  const unit = lengthUnitOf(imageId)
  return { points, unit, takesCalibration: unit === 'px' }
}
