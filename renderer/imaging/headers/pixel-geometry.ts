/**
 * The one pair of conversions between pixels of an image and points in the patient. Pixel coordinates are continuous,
 * column first; the centre of the first pixel is (0.5, 0.5).
 *
 * An image whose file states no position in the patient lies in a space of its own, in which a pixel without a stated
 * size is 1 mm wide. The toolkit draws there, so the conversions hold for such an image too; see `isPlacedInPatient`.
 */
import { Enums, metaData, utilities } from '@cornerstonejs/metadata'
import { along, dot, minus, type Vector3 } from '#shared/geometry/vectors.ts'
import { headerOfImage } from './image-header.ts'
import type { ImageId } from './image-id.ts'
import { states } from './image-plane.ts'

type PixelPoint = readonly [column: number, row: number]

/** The plane of an image. Its directions are of length 1; `rowDirection` runs along a row, from column to column. */
type ImagePlane = {
  readonly origin: Vector3
  readonly rowDirection: Vector3
  readonly columnDirection: Vector3
  /** The distance in mm from row to row, and from column to column. */
  readonly rowSpacing: number
  readonly columnSpacing: number
}

type ToolkitPlane = {
  readonly imagePositionPatient: Vector3
  readonly rowCosines: Vector3
  readonly columnCosines: Vector3
  readonly rowPixelSpacing: number | null
  readonly columnPixelSpacing: number | null
}

export function planeOfImage(imageId: ImageId): ImagePlane | undefined {
  const plane = metaData.get(Enums.MetadataModules.IMAGE_PLANE, imageId) as ToolkitPlane | undefined
  if (!plane) return undefined
  return {
    origin: plane.imagePositionPatient,
    rowDirection: plane.rowCosines,
    columnDirection: plane.columnCosines,
    rowSpacing: plane.rowPixelSpacing || 1,
    columnSpacing: plane.columnPixelSpacing || 1,
  }
}

/** Whether points of this image can be compared with points of other images. */
export function isPlacedInPatient(imageId: ImageId): boolean {
  return states(headerOfImage(imageId) ?? {}, 'ImagePositionPatient', 'ImageOrientationPatient')
}

function pixelToPatientOn(plane: ImagePlane, [column, row]: PixelPoint): Vector3 {
  return along(
    plane.origin, [(column - 0.5) * plane.columnSpacing, plane.rowDirection], [(row - 0.5) * plane.rowSpacing, plane.columnDirection],
  )
}

function patientToPixelOn(plane: ImagePlane, point: Vector3): PixelPoint {
  const fromOrigin = minus(point, plane.origin)
  return [
    dot(fromOrigin, plane.rowDirection) / plane.columnSpacing + 0.5,
    dot(fromOrigin, plane.columnDirection) / plane.rowSpacing + 0.5,
  ]
}

export function pixelToPatient(imageId: ImageId, pixel: PixelPoint): Vector3 | undefined {
  const plane = planeOfImage(imageId)
  return plane && pixelToPatientOn(plane, pixel)
}

/** Drops the point onto the plane of the image first. */
export function patientToPixel(imageId: ImageId, point: Vector3): PixelPoint | undefined {
  const plane = planeOfImage(imageId)
  return plane && patientToPixelOn(plane, point)
}

/** Row spacing and column spacing in mm. Absent when none is known, so that nothing is measured in mm on the image. */
export function pixelSpacingOfImage(imageId: ImageId): readonly [number, number] | undefined {
  const plane = planeOfImage(imageId)
  // The plane has a spacing of 1 mm where the file states none. Only a spacing that was found or calibrated is noted here.
  const known = utilities.calibratedPixelSpacingMetadataProvider.get('calibratedPixelSpacing', imageId)
  return plane && known && [known.rowPixelSpacing || plane.rowSpacing, known.columnPixelSpacing || plane.columnSpacing]
}
