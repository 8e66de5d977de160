/** A file that no longer holds what the study list says: the message of that error, on both sides of the bridge. */
export const SOURCE_CHANGED = 'SOURCE_CHANGED'

/** Also true after the error crossed the bridge as text. */
export function isSourceChanged(error: unknown): boolean {
  return (error instanceof Error ? error.message : String(error)).includes(SOURCE_CHANGED)
}
