/** Encodes pictures as image files. In a page, browsers put this off as long as anything moves on screen, but not in a thread. */
import type { ExportSettings } from '#shared/windows/export-settings.ts'
import { IMAGE_FORMATS } from './image-formats.ts'

export type PictureToEncode = {
  readonly pixels: ImageData
  readonly format: ExportSettings['imageFormat']
  readonly quality: number
  /** Answers the bytes of the file, or null if the encoding failed. */
  readonly reply: MessagePort
}

async function encode({ pixels, format, quality }: PictureToEncode): Promise<Uint8Array<ArrayBuffer>> {
  const canvas = new OffscreenCanvas(pixels.width, pixels.height)
  canvas.getContext('2d', { willReadFrequently: true })!.putImageData(pixels, 0, 0)
  return new Uint8Array(await (await IMAGE_FORMATS[format].encode(canvas, quality)).arrayBuffer())
}

self.addEventListener('message', ({ data }: MessageEvent<PictureToEncode>) => {
  encode(data).then(
    (bytes) => data.reply.postMessage(bytes, [bytes.buffer]),
    () => data.reply.postMessage(null),
  )
})
