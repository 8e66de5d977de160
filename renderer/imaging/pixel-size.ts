/**
 * Some files state pixels of no size, on which the toolkit draws nothing, or of a negative one, on which it draws a
 * mirror image. Others state only the shape of their pixels, which it takes for square.
 */
import { Enums, metaData } from '@cornerstonejs/metadata'
import { positivePair, type ImageHeader } from './image-header.ts'
import type { ImageId } from './image-id.ts'

type NextProvider = (imageId: ImageId, header: ImageHeader | null, options: unknown) => object | undefined

const SIZES = ['PixelSpacing', 'ImagerPixelSpacing']

function imagePlaneProvider(next: NextProvider, imageId: ImageId, header: ImageHeader | null, options: unknown) {
  if (!header) return next(imageId, header, options)
  const impossible = SIZES.filter((keyword) => header[keyword] !== undefined && !positivePair(header[keyword]))
  const hidden = Object.fromEntries(impossible.map((keyword) => [keyword, { value: undefined }]))
  const plane = next(imageId, impossible.length > 0 ? Object.create(header, hidden) : header, options)
  const shape = positivePair(header.PixelAspectRatio)
  if (!plane || !shape || SIZES.some((keyword) => positivePair(header[keyword]))) return plane
  const height = shape[0] / shape[1]
  return Object.assign(plane, { rowPixelSpacing: height, pixelSpacing: [height, 1] })
}

/** A second call changes nothing. */
export function registerPixelSizes(): void {
  metaData.addTypedProvider(Enums.MetadataModules.IMAGE_PLANE, imagePlaneProvider as never, { priority: 900 })
}
