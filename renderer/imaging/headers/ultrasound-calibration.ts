/**
 * Tells the toolkit's measuring tools the pixel size of ultrasound images. Left alone, they would measure each region
 * by its own scale.
 */
import { Enums as CoreEnums, utilities, type Types } from '@cornerstonejs/core'
import { Enums, metaData } from '@cornerstonejs/metadata'
import { textOf, type ImageHeader } from './header-values.ts'
import { headerOfImage } from './image-header.ts'
import type { ImageId } from './image-id.ts'
import { liesOffScale, regionScaleAt, sameScale, ultrasoundSpacing } from './ultrasound-spacing.ts'

const { MetadataModules } = Enums
const { CalibrationTypes } = CoreEnums

type NextProvider = (imageId: ImageId, header: ImageHeader | null, options: unknown) => unknown

/** This is before the toolkit's own providers of the two modules, and behind its cache and its search for the header. */
const PRIORITY = { priority: 1000 }

const isUltrasound = (header: ImageHeader | null): header is ImageHeader =>
  textOf(header?.Modality).toUpperCase() === 'US'

function ultrasoundImagePlaneProvider(next: NextProvider, imageId: ImageId, header: ImageHeader | null, options: unknown): unknown {
  const spacing = isUltrasound(header) ? ultrasoundSpacing(header) : undefined
  if (spacing?.status !== 'calibrated') return next(imageId, header, options)
  const { rowMm, columnMm } = spacing
  const known = utilities.calibratedPixelSpacingMetadataProvider.get('calibratedPixelSpacing', imageId)
  // An entry with a scale is the user's own calibration and must stay.
  if (!((known?.scale ?? 0) > 0)) {
    utilities.calibratedPixelSpacingMetadataProvider.add(imageId, {
      scale: 1,
      rowPixelSpacing: rowMm,
      columnPixelSpacing: columnMm,
      type: CalibrationTypes.NOT_APPLICABLE,
    })
  }
  // The frame's own attributes may be inherited, and a copy of the object would lose them.
  return next(imageId, Object.create(header, { PixelSpacing: { value: [rowMm, columnMm], enumerable: true } }), options)
}

function ultrasoundCalibrationProvider(next: NextProvider, imageId: ImageId, header: ImageHeader | null, options: unknown): unknown {
  if (!isUltrasound(header)) return next(imageId, header, options)
  const spacing = ultrasoundSpacing(header)
  if (spacing.status === 'uncalibrated') return { type: CalibrationTypes.UNCALIBRATED }
  return {
    type: CalibrationTypes.NOT_APPLICABLE,
    scale: 1,
    rowPixelSpacing: spacing.rowMm,
    columnPixelSpacing: spacing.columnMm,
  } satisfies Partial<Types.IImageCalibration>
}

/** Makes the toolkit ask here for the plane of an ultrasound image. A second call changes nothing. */
export function registerUltrasoundCalibration(): void {
  metaData.addTypedProvider(MetadataModules.IMAGE_PLANE, ultrasoundImagePlaneProvider as never, PRIORITY)
  metaData.addTypedProvider(MetadataModules.CALIBRATION, ultrasoundCalibrationProvider as never, PRIORITY)
}

type UltrasoundDisplaySpacing =
  | { readonly kind: 'not-us' }
  | { readonly kind: 'calibrated'; readonly rowMm: number; readonly columnMm: number }
  | { readonly kind: 'uncalibrated' }

/** The spacing that the measuring tools use, for the image or for one of its pixels. It includes the user's own calibration. */
export function ultrasoundDisplaySpacing(imageId: ImageId, pixel?: readonly [column: number, row: number]): UltrasoundDisplaySpacing {
  const header = headerOfImage(imageId) ?? null
  if (!isUltrasound(header)) return { kind: 'not-us' }
  if (pixel && liesOffScale(header, pixel)) return { kind: 'uncalibrated' }
  metaData.get(MetadataModules.IMAGE_PLANE, imageId)
  const known = utilities.calibratedPixelSpacingMetadataProvider.get('calibratedPixelSpacing', imageId)
  const { scale = 0, rowPixelSpacing: rowMm = 0, columnPixelSpacing: columnMm = 0 } = known ?? {}
  const isCalibrated = known?.type !== CalibrationTypes.UNCALIBRATED && scale > 0 && rowMm > 0 && columnMm > 0
  const ownScale = pixel && regionScaleAt(header, [pixel])
  // How far a pixel lies from the corner of the image cannot be told where the way leads through regions of two scales.
  const isElsewhere = ownScale !== undefined && !sameScale(ownScale, { rowMm, columnMm })
  return isCalibrated && !isElsewhere ? { kind: 'calibrated', rowMm, columnMm } : { kind: 'uncalibrated' }
}
