/**
 * The message of the error for a file that no longer holds what the study list says. Host and pages recognise the error
 * by this text.
 */
export const SOURCE_CHANGED = 'SOURCE_CHANGED'

/** Recognises the error also after it has crossed the bridge as text. */
export function isSourceChanged(error: unknown): boolean {
  return (error instanceof Error ? error.message : String(error)).includes(SOURCE_CHANGED)
}
