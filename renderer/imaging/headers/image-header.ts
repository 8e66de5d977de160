/** What the toolkit knows of the header of an image, once its file has been read. */
import { Enums, metaData } from '@cornerstonejs/metadata'
import type { ImageHeader } from './header-values.ts'
import type { ImageId } from './image-id.ts'

const { MetadataModules } = Enums

export function headerOfImage(imageId: ImageId): ImageHeader | undefined {
  return metaData.get(MetadataModules.INSTANCE, imageId) as ImageHeader | undefined
}

type NextProvider = (imageId: ImageId, header: ImageHeader | null, options: unknown) => unknown

const PALETTE = { RedPaletteColorLookupTableData: { value: undefined } }

/**
 * Hides palettes from the toolkit. It has no use for them, but leaves a cell black without any error where the length
 * of one surprises it.
 */
export function keepPalettesFromToolkit(): void {
  const provider = (next: NextProvider, imageId: ImageId, header: ImageHeader | null, options: unknown) =>
    next(imageId, header && Object.create(header, PALETTE), options)
  metaData.addTypedProvider(MetadataModules.IMAGE_PIXEL, provider as never, { priority: 900 })
}
