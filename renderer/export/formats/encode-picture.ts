import type { ExportSettings } from '#shared/windows/export-settings.ts'
import type { PictureToEncode } from './encode-picture-worker.ts'

type PictureFormat = Pick<ExportSettings, 'imageFormat' | 'jpegQuality'>

let worker: Worker | undefined

/** Makes an image file. Answers undefined when there is no memory for it, or the thread cannot start. The pixels cannot be used afterwards. */
export function encodePicture(pixels: ImageData, { imageFormat, jpegQuality }: PictureFormat): Promise<Uint8Array<ArrayBuffer> | undefined> {
  const thread = (worker ??= new Worker(new URL('./encode-picture-worker.ts', import.meta.url), { type: 'module' }))
  const { port1, port2 } = new MessageChannel()
  const picture: PictureToEncode = { pixels, format: imageFormat, quality: jpegQuality, reply: port2 }
  thread.postMessage(picture, [pixels.data.buffer, port2])
  return new Promise((resolve) => {
    const end = (file?: Uint8Array<ArrayBuffer> | null) => {
      thread.removeEventListener('error', fail)
      port1.close()
      resolve(file ?? undefined)
    }
    const fail = () => {
      // The next picture gets another thread.
      worker = undefined
      end()
    }
    thread.addEventListener('error', fail)
    port1.onmessage = ({ data }: MessageEvent<Uint8Array<ArrayBuffer> | null>) => end(data)
  })
}
