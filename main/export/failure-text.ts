import path from 'node:path'
import { isFolderThere } from '../core/folder-there.ts'
import { tMain } from '../core/host-texts.ts'

const TEXTS = {
  ENOSPC: 'exportErrors.driveFull',
  EDQUOT: 'exportErrors.driveFull',
  EFBIG: 'exportErrors.driveFull',
  EACCES: 'exportErrors.notWritable',
  EPERM: 'exportErrors.notWritable',
  EROFS: 'exportErrors.notWritable',
  EBUSY: 'exportErrors.notWritable',
  EISDIR: 'exportErrors.notWritable',
  ENOENT: 'exportErrors.folderGone',
  ENOTDIR: 'exportErrors.folderGone',
  ENODEV: 'exportErrors.folderGone',
  EIO: 'exportErrors.folderGone',
} as const

/** A text for the user. The system's own message consists of codes and paths. */
export async function failureText(error: unknown): Promise<string> {
  const { code = '', path: file, dest = file } = error as NodeJS.ErrnoException & { readonly dest?: string }
  // Windows also says that a file is not there where it protects the folder from programs that it does not know.
  if (code === 'ENOENT' && dest && (await isFolderThere(path.dirname(dest)))) return tMain(TEXTS.EPERM)
  return tMain(code in TEXTS ? TEXTS[code as keyof typeof TEXTS] : 'exportErrors.saveFailed')
}
