/** The folder in which the next open dialog starts, kept over restarts. */
import { readFile, rm, writeFile } from 'node:fs/promises'
import path from 'node:path'
import { isFolderThere } from '../core/folder-there.ts'
import { OWN_FILE, userDataFolder } from '../core/user-data-folder.ts'

/** The folder that was opened last. It is undefined until the stored one has been read, and null if there is none. */
let lastFolder: string | null | undefined

const storeFile = () => path.join(userDataFolder(), 'last-open-dialog.json')

async function readStored(): Promise<string | null> {
  try {
    const { dir } = JSON.parse(await readFile(storeFile(), 'utf8')) as { dir?: unknown }
    return typeof dir === 'string' ? dir : null
  } catch {
    // A file that is missing or damaged only means that the system chooses where the dialog starts.
    return null
  }
}

export async function getOpenDialogDefaultPath(): Promise<string | undefined> {
  lastFolder ??= await readStored()
  return lastFolder && (await isFolderThere(lastFolder)) ? lastFolder : undefined
}

export async function storeOpenDialogFolder(folder: string): Promise<void> {
  lastFolder = folder
  await writeFile(storeFile(), JSON.stringify({ dir: folder }), OWN_FILE).catch(() => {
    // What the user has just opened must not fail because the folder cannot be stored for the next run.
  })
}

export async function clearLastOpenDialogPath(): Promise<void> {
  lastFolder = null
  await rm(storeFile(), { force: true })
}
