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

/** What the user reads in place of the system's own words, which name codes and paths. */
export function failureText(error: unknown): string {
  const { code = '' } = error as NodeJS.ErrnoException
  return tMain(code in TEXTS ? TEXTS[code as keyof typeof TEXTS] : 'exportErrors.saveFailed')
}
