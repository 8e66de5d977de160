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
export function failureText(error: unknown): string {
  const { code = '' } = error as NodeJS.ErrnoException
  return tMain(code in TEXTS ? TEXTS[code as keyof typeof TEXTS] : 'exportErrors.saveFailed')
}
