import { Enums, utilities } from '@cornerstonejs/metadata'
import type { ImageId } from '../headers/image-id.ts'
import { pixelSpacingOfImage } from '../headers/pixel-geometry.ts'

const { CalibrationTypes } = Enums

/** On a radiograph lengths are those of the shadow on the detector, or were reckoned back from it. */
const MARKS: Readonly<Record<string, string>> = { [CalibrationTypes.PROJECTION]: ' Proj', [CalibrationTypes.ERMF]: ' ERMF' }

/** What distances between points of the image are in: pixels where the file does not say how large these are. */
export function lengthUnitOf(imageId: ImageId): string {
  if (!pixelSpacingOfImage(imageId)) return 'px'
  const { type = '' } = utilities.calibratedPixelSpacingMetadataProvider.get('calibratedPixelSpacing', imageId) ?? {}
  return `mm${MARKS[type] ?? ''}`
}
