/**
 * A file read that was dropped because the user moved on: the message of that error, on both sides of the bridge.
 * It says "stop", not "the file is bad".
 */
export const OPTICAL_READ_ABORTED = 'OPTICAL_READ_ABORTED'

/** Also true after the error crossed the bridge as text. */
export function isOpticalReadAborted(error: unknown): boolean {
  return (error instanceof Error ? error.message : String(error)).includes(OPTICAL_READ_ABORTED)
}
