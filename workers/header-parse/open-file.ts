/**
 * Opens files of unknown origin. Opening a named pipe or a device can take for ever, and Node opens and reads only a
 * few files at a time: as many pipes in a folder would end all reading.
 */
import { closeSync, constants, fstatSync, openSync } from 'node:fs'
import { open, type FileHandle } from 'node:fs/promises'
import { systemPath } from './raw-names.ts'

/** Windows has no named pipes among its files and does not know O_NONBLOCK. */
const READ_AT_ONCE = constants.O_RDONLY | (constants.O_NONBLOCK ?? 0)

const noFile = () => new Error('This is no file that can be read')

export async function openFile(filePath: string): Promise<{ readonly file: FileHandle; readonly size: number }> {
  const file = await open(systemPath(filePath), READ_AT_ONCE)
  const status = await file.stat().catch(() => undefined)
  if (status?.isFile()) return { file, size: status.size }
  await file.close()
  throw noFile()
}

export function openFileSync(filePath: string): { readonly file: number; readonly size: number } {
  const file = openSync(systemPath(filePath), READ_AT_ONCE)
  const status = fstatSync(file)
  if (status.isFile()) return { file, size: status.size }
  closeSync(file)
  throw noFile()
}
