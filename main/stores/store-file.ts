/** Stores keep their data in JSON files. A file is complete at every moment, and one that cannot be read is never overwritten. */
import { constants } from 'node:fs'
import { copyFile, mkdir, open, readdir, readFile, rename, rm } from 'node:fs/promises'
import path from 'node:path'
import { isPlainRecord, type PlainRecord } from '#shared/plain-record.ts'
import { retryWhileBusy } from '../core/retry-while-busy.ts'
import { OWN_FILE, OWN_FOLDER } from '../core/user-data-folder.ts'

/** The format of every store; a file that names a later one is left alone. */
export const SCHEMA_VERSION = 1

function isMissing(error: unknown): boolean {
  return (error as NodeJS.ErrnoException).code === 'ENOENT'
}

type StoredJson =
  | { readonly state: 'read'; readonly json: PlainRecord }
  | { readonly state: 'missing' | 'damaged' | 'newer' }

/** Reads a stored file. Fails when it exists but cannot be read, because then nobody knows whether it is damaged. */
export async function readStoreFile(file: string, maxBytes = Infinity): Promise<StoredJson> {
  let bytes: Buffer
  try {
    bytes = await retryWhileBusy(() => readFile(file))
  } catch (error) {
    if (isMissing(error)) return { state: 'missing' }
    throw error
  }
  if (bytes.length > maxBytes) return { state: 'damaged' }
  try {
    const json: unknown = JSON.parse(bytes.toString('utf8'))
    if (!isPlainRecord(json)) return { state: 'damaged' }
    return Number(json.schemaVersion) > SCHEMA_VERSION ? { state: 'newer' } : { state: 'read', json }
  } catch {
    return { state: 'damaged' }
  }
}

/** Copies a file that could not be understood, before it is replaced. Answers the path of the copy. */
export async function setAside(file: string): Promise<string> {
  const copy = `${file}.corrupt-${Date.now()}`
  await copyFile(file, copy, constants.COPYFILE_EXCL)
  return copy
}

/** After this a new name in the folder survives a power cut. Windows sees to that by itself, and cannot open folders. */
export async function flushFolder(folder: string): Promise<void> {
  if (process.platform === 'win32') return
  const handle = await open(folder)
  await handle
    .sync()
    .catch(() => {
      // Some network file systems cannot flush folders. The file itself has been flushed.
    })
    .finally(() => handle.close())
}

/** Removes what interrupted saves have left in the folder. Call it only while nothing is being saved there. */
export async function removeUnfinishedSaves(folder: string): Promise<void> {
  const names = await readdir(folder).catch((error: unknown) => {
    if (isMissing(error)) return []
    throw error
  })
  await Promise.all(names.filter((name) => /\.json\.tmp-\d+(-[\da-f-]+)?$/.test(name)).map((name) => rm(path.join(folder, name), { force: true })))
}

/**
 * The file holds either the old text or the new one, even when the process is killed meanwhile. The text is written to the temporary
 * file first, whose name `removeUnfinishedSaves` has to know.
 */
export async function writeStoreFile(file: string, text: string, temporary = `${file}.tmp-${process.pid}`): Promise<void> {
  const folder = path.dirname(file)
  const firstNewFolder = await mkdir(folder, OWN_FOLDER)
  try {
    const handle = await open(temporary, 'w', OWN_FILE.mode)
    try {
      await handle.writeFile(text)
      await handle.sync()
    } finally {
      await handle.close()
    }
    await retryWhileBusy(() => rename(temporary, file))
  } catch (error) {
    await rm(temporary, { force: true }).catch(() => {
      // The caller is told why the file could not be written. That the temporary one stays as well matters less.
    })
    throw error
  }
  await flushFolder(folder)
  if (firstNewFolder) await flushFolder(path.dirname(firstNewFolder))
}
