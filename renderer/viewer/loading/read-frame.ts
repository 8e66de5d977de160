import { imageIdsForInstance, isOpticalReadAborted, loadImage } from '../../imaging/index.ts'
import { loadErrorKey } from './load-error.ts'
import type { StackFrame } from './stack-frames.ts'

/** 'file': nothing of its file can be read; 'frame': this frame cannot be decoded. */
export type FrameOutcome = { readonly ok: true } | { readonly ok: false; readonly broken: 'file' | 'frame'; readonly error: unknown }

const READ_ATTEMPTS = 3
const READ_RETRY_MS = 500

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))

/** Reads the frame's file, which a drive may refuse at first, and decodes the frame. Rejects once aborted. */
export async function readFrame(
  { instance, imageId }: StackFrame,
  signal: AbortSignal,
  onDecode?: () => void,
): Promise<FrameOutcome> {
  for (let attempt = 1; ; ) {
    signal.throwIfAborted()
    try {
      await imageIdsForInstance(instance)
      break
    } catch (error) {
      // A dropped read says nothing about the file.
      if (isOpticalReadAborted(error)) await pause(0)
      else if (attempt === READ_ATTEMPTS || loadErrorKey(error) !== 'failedLoad') return { ok: false, broken: 'file', error }
      else await pause(READ_RETRY_MS * attempt++)
    }
  }
  signal.throwIfAborted()
  onDecode?.()
  try {
    await loadImage(imageId)
  } catch (error) {
    return { ok: false, broken: 'frame', error }
  }
  signal.throwIfAborted()
  return { ok: true }
}
