import { isOpticalReadAborted } from '#shared/errors/read-aborted.ts'
import { isSourceChanged } from '#shared/errors/source-changed.ts'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { imageIdsForInstance, loadImage, UnreadableImageError } from '../../imaging/index.ts'
import { pause } from '../../ui/index.ts'
import { loadErrorKey } from './load-error.ts'
import type { StackFrame } from './stack-frames.ts'

/**
 * If the frame was not read, `lost` says how much cannot be shown. With 'frame' it is only this frame, with 'file' the whole file,
 * and with a number all frames but the first ones, of which there are so many. With 'refused' the file could not be read, but it
 * may be possible later.
 */
export type FrameOutcome = { readonly ok: true } | { readonly ok: false; readonly lost: 'frame' | 'file' | 'refused' | number; readonly error: unknown }

const READ_ATTEMPTS = 3
const READ_RETRY_MS = 500

/** How many ms to wait before the file is asked for again. Undefined if that would not help. */
function retryAfter(error: unknown, { isUnread }: InstanceRecord, refusals: number, attempts: number): number | undefined {
  // The list of a DICOMDIR may be wrong about a file. Reading the header corrects it soon, and then the file can be had.
  const mayPass = loadErrorKey(error) === 'failedLoad' || (isUnread && isSourceChanged(error))
  return mayPass && refusals < attempts ? READ_RETRY_MS * refusals : undefined
}

type FrameReading = {
  readonly isWanted: () => boolean
  /** False if the file is to be asked for only once. */
  readonly isPatient?: boolean
  readonly onDecode?: () => void
}

/** Reads and decodes a frame. Tries again if a drive refuses the file at first. Undefined once the frame is not wanted any more. */
export async function readFrame(
  { instance, imageId }: StackFrame,
  { isWanted, isPatient = true, onDecode }: FrameReading,
): Promise<FrameOutcome | undefined> {
  for (let refusals = 0; isWanted(); ) {
    let isRead = false
    try {
      await imageIdsForInstance(instance)
      isRead = true
      onDecode?.()
      await loadImage(imageId)
      return { ok: true }
    } catch (error) {
      // A read that was dropped for a more urgent one says nothing about the file, so it is not counted.
      const wait = isOpticalReadAborted(error) ? 0 : retryAfter(error, instance, ++refusals, isPatient ? READ_ATTEMPTS : 1)
      if (wait === undefined) {
        const isRefused = loadErrorKey(error) === 'failedLoad' || isSourceChanged(error)
        const framesHeld = error instanceof UnreadableImageError ? error.framesHeld : undefined
        return { ok: false, lost: isRefused ? 'refused' : (framesHeld ?? (isRead ? 'frame' : 'file')), error }
      }
      await pause(wait)
    }
  }
  return undefined
}
