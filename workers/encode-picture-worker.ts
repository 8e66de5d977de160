/** Makes image files of pictures. The page itself would only get to it in moments in which nothing moves on screen. */
export type PictureToEncode = {
  readonly pixels: ImageData
  readonly type: 'image/png' | 'image/jpeg'
  readonly quality: number
  /** Gets the file's bytes, or null. */
  readonly reply: MessagePort
}

async function encode({ pixels, type, quality }: PictureToEncode): Promise<Uint8Array<ArrayBuffer>> {
  const canvas = new OffscreenCanvas(pixels.width, pixels.height)
  canvas.getContext('2d', { willReadFrequently: true })!.putImageData(pixels, 0, 0)
  return new Uint8Array(await (await canvas.convertToBlob({ type, quality })).arrayBuffer())
}

self.addEventListener('message', ({ data }: MessageEvent<PictureToEncode>) => {
  encode(data).then(
    (bytes) => data.reply.postMessage(bytes, [bytes.buffer]),
    () => data.reply.postMessage(null),
  )
})
