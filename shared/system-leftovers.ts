/**
 * What systems add to a drive or an archive beside the user's own files: a Mac's companions of files, which bear the names of
 * images but hold none, and its pictures for folders; and folders of deleted files or of the system's own records, which only the
 * system may read.
 */
const SYSTEM_LEFTOVER = /^(\._.*|icon\r|__macosx|\$recycle\.bin|\.trash(es|-.*)?|system volume information|lost\+found|\.spotlight-v100|\.fseventsd)$/i

/** Whether a file or folder of this name is left out, unless the user opens it itself. */
export function isSystemLeftover(name: string): boolean {
  return SYSTEM_LEFTOVER.test(name)
}
