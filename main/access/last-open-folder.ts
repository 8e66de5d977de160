/** The folder in which the next open dialog starts, kept over restarts. */
import { readFile, rm, stat, writeFile } from 'node:fs/promises'
import path from 'node:path'
import { userDataFolder } from '../core/user-data-folder.ts'

/** Undefined until the file has been read. */
let remembered: string | null | undefined

const storeFile = () => path.join(userDataFolder(), 'last-open-dialog.json')

async function isFolder(folder: string): Promise<boolean> {
  return stat(folder).then((status) => status.isDirectory(), () => false)
}

async function readRemembered(): Promise<string | null> {
  try {
    const { dir } = JSON.parse(await readFile(storeFile(), 'utf8')) as { dir?: unknown }
    return typeof dir === 'string' ? dir : null
  } catch {
    // Nothing remembered, or nothing legible.
    return null
  }
}

export async function getOpenDialogDefaultPath(): Promise<string | undefined> {
  remembered ??= await readRemembered()
  return remembered && (await isFolder(remembered)) ? remembered : undefined
}

export async function rememberOpenDialogFolder(folder: string): Promise<void> {
  remembered = folder
  await writeFile(storeFile(), JSON.stringify({ dir: folder })).catch(() => {
    // The next dialog starts elsewhere; the open itself must not fail for it.
  })
}

export async function clearLastOpenDialogPath(): Promise<void> {
  remembered = null
  await rm(storeFile(), { force: true })
}
