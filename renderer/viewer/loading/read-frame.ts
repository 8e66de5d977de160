import { isOpticalReadAborted } from '#shared/errors/read-aborted.ts'
import { isSourceChanged } from '#shared/errors/source-changed.ts'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { imageIdsForInstance, loadImage } from '../../imaging/index.ts'
import { loadErrorKey } from './load-error.ts'
import type { StackFrame } from './stack-frames.ts'

/** 'frame': it cannot be decoded; 'file': nothing of its file can; 'refused': its file cannot be had, maybe only now. */
export type FrameOutcome = { readonly ok: true } | { readonly ok: false; readonly lost: 'frame' | 'file' | 'refused'; readonly error: unknown }

const READ_ATTEMPTS = 3
const READ_RETRY_MS = 500

/** How long to wait before a file is asked for again that was refused so many times; nothing when that would not help. */
function retryAfter(error: unknown, { isUnread }: InstanceRecord, refusals: number, attempts: number): number | undefined {
  // Where a DICOMDIR is wrong, the file's header puts the list right in a moment.
  const mayPass = loadErrorKey(error) === 'failedLoad' || (isUnread && isSourceChanged(error))
  return mayPass && refusals < attempts ? READ_RETRY_MS * refusals : undefined
}

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))

type FrameReading = {
  readonly isWanted: () => boolean
  /** False asks for the file only once. */
  readonly isPatient?: boolean
  readonly onDecode?: () => void
}

/** Reads the frame's file, which a drive may refuse at first, and decodes the frame. Nothing once it is not wanted any more. */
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
      // A dropped read says nothing about the file.
      const wait = isOpticalReadAborted(error) ? 0 : retryAfter(error, instance, ++refusals, isPatient ? READ_ATTEMPTS : 1)
      if (wait === undefined) {
        const isRefused = loadErrorKey(error) === 'failedLoad' || isSourceChanged(error)
        return { ok: false, lost: isRefused ? 'refused' : isRead ? 'frame' : 'file', error }
      }
      await pause(wait)
    }
  }
  return undefined
}
