/**
 * The one pair of conversions between pixels of an image and points in the patient. Pixel coordinates are
 * continuous, column first; the centre of the first pixel is (0.5, 0.5).
 */
import type { Vector3 } from '#shared/instance-record.ts'

export type PixelPoint = readonly [column: number, row: number]

export function pixelToPatient(_imageId: string, _pixel: PixelPoint): Vector3 | undefined {
  return undefined
}
/** The point is first dropped onto the image's plane. */
export function patientToPixel(_imageId: string, _point: Vector3): PixelPoint | undefined {
  return undefined
}
/** Row spacing, column spacing in mm; absent when the file gives none. */
export function pixelSpacingOfImage(_imageId: string): readonly [number, number] | undefined {
  return undefined
}
