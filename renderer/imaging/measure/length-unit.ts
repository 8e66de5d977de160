import { Enums, utilities } from '@cornerstonejs/metadata'
import type { Vector3 } from '#shared/geometry/vectors.ts'
import { isCt, isMr } from '#shared/images/modality.ts'
import { textOf, type ImageHeader } from '../headers/header-values.ts'
import { headerOfImage } from '../headers/image-header.ts'
import { fileIdOf, type ImageId } from '../headers/image-id.ts'
import { states } from '../headers/image-plane.ts'
import { patientToPixel, pixelSpacingOfImage } from '../headers/pixel-geometry.ts'
import { liesAcrossScales, liesOffScale, regionScaleAt, type Scale } from '../headers/ultrasound-spacing.ts'

const { CalibrationTypes } = Enums

/** On a radiograph a length is that of the shadow on the detector, or was computed back from it. The unit says which. */
const MARKS: Readonly<Record<string, string>> = { [CalibrationTypes.PROJECTION]: ' Proj', [CalibrationTypes.ERMF]: ' ERMF' }

/** The unit of distances between points of the image. It is pixels where the file does not say how large these are. */
export function lengthUnitOf(imageId: ImageId): string {
  if (!pixelSpacingOfImage(imageId)) return 'px'
  const { type = '' } = utilities.calibratedPixelSpacingMetadataProvider.get('calibratedPixelSpacing', imageId) ?? {}
  return `mm${MARKS[type] ?? ''}`
}

/** Whether lengths are those of a shadow. Many files repeat the pixels of the detector where those in the patient belong. */
export const isMeasuredOnDetector = (imageId: ImageId): boolean => lengthUnitOf(imageId) === `mm${MARKS[CalibrationTypes.PROJECTION]}`

export type ToMeasure = {
  /** Distances between these points are in `unit`. */
  readonly points: readonly Vector3[]
  readonly unit: string
  /** Absent where the file says how large a pixel is in the patient. Elsewhere the user may tell it. */
  readonly toCalibrate?: {
    /** The same on all images of a series for which one factor holds. */
    readonly scaledAs: string
    /** Their distances are true but for the factor that the user tells. */
    readonly points: readonly Vector3[]
    /** Where the regions of an ultrasound image differ in their scale: that of the drawing's region, and its points in mm. */
    readonly region?: { readonly scale: Scale; readonly points: readonly Vector3[] }
  }
}

/**
 * Slices that are as large share one scale. Every other picture has its own: a film or a photograph was taken from its own distance, and an
 * ultrasound image at its own depth.
 */
function scaledAsOf(imageId: ImageId, { Modality, Columns, Rows }: ImageHeader): string {
  const modality = textOf(Modality)
  return isCt(modality) || isMr(modality) ? [Columns, Rows].join(' × ') : fileIdOf(imageId)
}

/**
 * What a drawing on an image is to be measured with. It is measured in pixels if any of it lies where the image's scale
 * does not hold, or if no one scale holds for all of it.
 */
export function toMeasure(imageId: ImageId, points: readonly Vector3[]): ToMeasure {
  const header = headerOfImage(imageId)
  const unit = lengthUnitOf(imageId)
  const hasRegions = header?.SequenceOfUltrasoundRegions !== undefined
  if (!header) return { points, unit }
  const isRadiograph = unit !== 'px' && unit !== 'mm'
  if (isRadiograph && (isMeasuredOnDetector(imageId) || !states(header, 'PixelSpacing'))) {
    return { points, unit, toCalibrate: { scaledAs: scaledAsOf(imageId, header), points } }
  }
  if (unit !== 'px' && !hasRegions) return { points, unit }

  const pixels = points.map((point) => patientToPixel(imageId, point)!)
  // The drawing itself lies on an image on which pixels that are not square have their true shape.
  const inPixels = { points: pixels.map(([column, row]): Vector3 => [column, row, 0]), unit: 'px' }
  if (hasRegions && (liesAcrossScales(header, pixels) || pixels.some((pixel) => liesOffScale(header, pixel)))) return inPixels
  const scale = hasRegions ? regionScaleAt(header, pixels) : undefined
  const region = scale && { scale, points: pixels.map(([column, row]): Vector3 => [column * scale.columnMm, row * scale.rowMm, 0]) }
  if (unit === 'px') return { ...inPixels, toCalibrate: { scaledAs: scaledAsOf(imageId, header), points, region } }
  return region ? { points: region.points, unit } : { points, unit }
}
