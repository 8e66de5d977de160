import { decodeFrame, type DecodedFrame, type FrameTask } from './decode-frame.ts'
import { UnreadableImageError } from './unreadable-image.ts'

export type DecodeAnswer =
  | { readonly frame: DecodedFrame }
  | { readonly frame?: undefined; readonly reason: UnreadableImageError['reason']; readonly message: string }

addEventListener('message', ({ data }: MessageEvent<FrameTask>) => {
  const answer = (message: DecodeAnswer, buffers: Transferable[] = []) => postMessage(message, { transfer: buffers })
  decodeFrame(data).then(
    (frame) => answer({ frame }, [frame.pixels.buffer, ...(frame.stored ? [frame.stored.buffer] : [])]),
    // Decoders throw texts and numbers, too.
    (error: unknown) => answer({
      reason: error instanceof UnreadableImageError ? error.reason : 'damaged',
      message: error instanceof Error ? error.message : String(error),
    }),
  )
})

// A decoder whose script is lost on the way never says this, and gets no work.
postMessage('ready')
