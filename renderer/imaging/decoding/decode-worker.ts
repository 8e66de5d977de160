import { decodeFrame, type DecodedFrame, type FrameTask } from './decode-frame.ts'
import { UnreadableImageError } from './unreadable-image.ts'

export type DecodeAnswer =
  | { readonly frame: DecodedFrame }
  | { readonly frame?: undefined; readonly reason: UnreadableImageError['reason']; readonly message: string }

addEventListener('message', ({ data }: MessageEvent<FrameTask>) => {
  const answer = (message: DecodeAnswer, buffers: Transferable[] = []) => postMessage(message, { transfer: buffers })
  decodeFrame(data).then(
    (frame) => answer({ frame }, [frame.pixels.buffer, ...(frame.stored ? [frame.stored.buffer] : [])]),
    // Decoders also throw texts and numbers.
    (error: unknown) => answer({
      reason: error instanceof UnreadableImageError ? error.reason : 'damaged',
      message: error instanceof Error ? error.message : String(error),
    }),
  )
})

// The page sends frames only after this message, since the script of a worker can get lost on the way.
postMessage('ready')
