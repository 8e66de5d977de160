/**
 * The message of the error with which a file read ends when the user has moved on. Host and pages recognise it by this
 * text: the read was stopped, and the file may well be sound.
 */
export const OPTICAL_READ_ABORTED = 'OPTICAL_READ_ABORTED'

/** Recognises the error also after it has crossed the bridge as text. */
export function isOpticalReadAborted(error: unknown): boolean {
  return (error instanceof Error ? error.message : String(error)).includes(OPTICAL_READ_ABORTED)
}
