/** Finds files by the names that a disc's directory gives them, reading each folder once. */
import type { Dirent } from 'node:fs'
import { readdir } from 'node:fs/promises'
import path from 'node:path'
import { systemPath } from '../../workers/header-parse/raw-names.ts'

type FileFinder = {
  /** The file with these folder names and file name below the base; nothing when it is not there. */
  find(names: readonly string[]): Promise<string | undefined>
}

/**
 * Names are only compared with what the folders hold, so that none can lead out of the base, and links are not followed.
 * A copied disc may show in lower case what its directory names in capitals.
 */
export function createFileFinder(base: string): FileFinder {
  const listings = new Map<string, Promise<ReadonlyMap<string, Dirent>>>()

  const listing = (folder: string) => {
    let entries = listings.get(folder)
    if (!entries) listings.set(folder, (entries = listFolder(folder)))
    return entries
  }

  return {
    async find(names) {
      let found = base
      for (const [index, name] of names.entries()) {
        const entries = await listing(found)
        const entry = entries.get(name) ?? entries.get(name.toLowerCase())
        const isLast = index === names.length - 1
        if (!entry || !(isLast ? entry.isFile() : entry.isDirectory())) return undefined
        found = path.join(found, entry.name)
      }
      return names.length > 0 ? found : undefined
    },
  }
}

async function listFolder(folder: string): Promise<ReadonlyMap<string, Dirent>> {
  const entries = new Map<string, Dirent>()
  const found = await readdir(systemPath(folder), { withFileTypes: true }).catch(() => [])
  for (const entry of found) entries.set(entry.name.toLowerCase(), entry)
  for (const entry of found) entries.set(entry.name, entry)
  return entries
}
