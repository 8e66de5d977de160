/** Every kind of image file that an export can make. */
import type { ParseKeys } from 'i18next'
import type { ExportSettings } from '#shared/windows/export-settings.ts'
import type { FileFormat } from './file-format.ts'

type ImageFormat = FileFormat & {
  /** The label of the slider for the quality. Null for a format that has no choice of quality. */
  readonly quality: ParseKeys<'common'> | null
  /** Makes the file. This function runs in a worker. The quality goes from 0.5 to 1. */
  readonly encode: (canvas: OffscreenCanvas, quality: number) => Promise<Blob>
}

const byBrowser = (type: string): ImageFormat['encode'] => async (canvas, quality) => {
  const image = await canvas.convertToBlob({ type, quality })
  // The browser makes a PNG when it does not know the format.
  if (image.type !== type) throw new Error(`The browser makes no ${type}`)
  return image
}

export const IMAGE_FORMATS = {
  png: {
    name: 'exportModal.formatPng', filter: 'exportFilters.imagePng', extensions: ['png'], quality: null, encode: byBrowser('image/png'),
  },
  jpeg: {
    name: 'exportModal.formatJpeg', filter: 'exportFilters.imageJpeg', extensions: ['jpg', 'jpeg'], quality: 'exportModal.jpegQuality',
    encode: byBrowser('image/jpeg'),
  },
} as const satisfies Record<ExportSettings['imageFormat'], ImageFormat>
