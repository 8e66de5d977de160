/** What the toolkit knows of an image's file, once that has been read. */
import { Enums, metaData } from '@cornerstonejs/metadata'
import type { ImageHeader } from './header-values.ts'
import type { ImageId } from './image-id.ts'

const { MetadataModules } = Enums

export function headerOfImage(imageId: ImageId): ImageHeader | undefined {
  return metaData.get(MetadataModules.INSTANCE, imageId) as ImageHeader | undefined
}
