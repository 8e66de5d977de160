/**
 * Treats impossible positions, orientations and sizes in a header as not stated. The toolkit would take them for true,
 * and draw nothing or a mirror image.
 */
import { Enums, metaData } from '@cornerstonejs/metadata'
import { numbersOf, positivePair, textOf, type ImageHeader } from './header-values.ts'
import type { ImageId } from './image-id.ts'

type NextProvider = (imageId: ImageId, header: ImageHeader | null, options: unknown) => object | undefined

/** Scanners round the directions, so they are not quite of length 1 nor quite at a right angle. */
const TOLERANCE = 0.05

/** Whether the value is two directions of length 1 at a right angle to each other. */
function isOrientation(value: unknown): boolean {
  const [a = 0, b = 0, c = 0, d = 0, e = 0, f = 0] = numbersOf(value)
  const isZero = (sum: number) => Math.abs(sum) < TOLERANCE
  return isZero(a * a + b * b + c * c - 1) && isZero(d * d + e * e + f * f - 1) && isZero(a * d + b * e + c * f)
}

const isSize = (value: unknown): boolean => positivePair(value) !== undefined
const isDistance = (value: unknown): boolean => (numbersOf(value)[0] ?? 0) > 0

const POSSIBLE: Readonly<Record<string, (value: unknown) => boolean>> = {
  PixelSpacing: isSize,
  ImagerPixelSpacing: isSize,
  ImagePositionPatient: (value) => numbersOf(value).length >= 3,
  ImageOrientationPatient: isOrientation,
  DistanceSourceToPatient: isDistance,
  DistanceSourceToEntrance: isDistance,
}

/** Whether the header states all of these attributes with values that are possible. */
export function states(header: ImageHeader, ...keywords: readonly string[]): boolean {
  return keywords.every((keyword) => POSSIBLE[keyword]!(header[keyword]))
}

/** Writers round the same size differently. */
const SAME_SIZE = 0.001

/**
 * Whether a radiograph states pixels of another size than those of its detector. They are the calibrated ones, while the
 * toolkit would calibrate those of the detector itself if it finds out how.
 */
function isCalibrated({ PixelSpacing, ImagerPixelSpacing, PixelSpacingCalibrationType }: ImageHeader): boolean {
  const [own, detector] = [positivePair(PixelSpacing), positivePair(ImagerPixelSpacing)]
  if (!own || !detector || textOf(PixelSpacingCalibrationType)) return false
  return own.some((mm, side) => Math.abs(mm / detector[side]! - 1) > SAME_SIZE)
}

/** What the toolkit is to read instead of what the header states. */
function corrections(header: ImageHeader): ImageHeader {
  const impossible = Object.keys(POSSIBLE).filter((keyword) => header[keyword] !== undefined && !states(header, keyword))
  return {
    ...Object.fromEntries(impossible.map((keyword) => [keyword, undefined])),
    ...(isCalibrated(header) && { PixelSpacingCalibrationType: 'GEOMETRY' }),
  }
}

function imagePlaneProvider(next: NextProvider, imageId: ImageId, header: ImageHeader | null, options: unknown) {
  if (!header) return next(imageId, header, options)
  const plane = next(imageId, Object.create(header, Object.getOwnPropertyDescriptors(corrections(header))) as ImageHeader, options)
  // A header that states no size of the pixels may still state their shape. The toolkit would take them for square.
  const [down = 0, across = 0] = numbersOf(header.PixelAspectRatio)
  // Only their ratio counts, however large they are.
  const [height] = positivePair([down / across, across / down]) ?? []
  if (!plane || !height || states(header, 'PixelSpacing') || states(header, 'ImagerPixelSpacing')) return plane
  return Object.assign(plane, { rowPixelSpacing: height, pixelSpacing: [height, 1] })
}

/** Makes the toolkit ask here for the plane of an image. A second call changes nothing. */
export function registerImagePlane(): void {
  metaData.addTypedProvider(Enums.MetadataModules.IMAGE_PLANE, imagePlaneProvider as never, { priority: 900 })
}
