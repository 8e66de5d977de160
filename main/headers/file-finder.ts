/** Finds files by the names that a disc's directory gives them, reading each folder once. */
import path from 'node:path'
import { readFolder } from '../files/walk-files.ts'
import type { FolderEntry } from '../files/windows-folder.ts'

type FileFinder = {
  /** The file with these folder names and file name below the base; nothing when it is not there. */
  find(names: readonly string[]): Promise<string | undefined>
}

/**
 * Names are only compared with what the folders hold, so that none can lead out of the base, and links are not followed.
 * A copied disc may show in lower case what its directory names in capitals.
 */
export function createFileFinder(base: string): FileFinder {
  const listings = new Map<string, Promise<ReadonlyMap<string, FolderEntry>>>()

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

/** A folder that cannot be read holds nothing that could be found. */
async function listFolder(folder: string): Promise<ReadonlyMap<string, FolderEntry>> {
  const found: FolderEntry[] = []
  try {
    for await (const entries of readFolder(folder)) found.push(...entries)
  } catch {
    return new Map()
  }
  const byName = (nameOf: (name: string) => string) => found.map((entry): [string, FolderEntry] => [nameOf(entry.name), entry])
  // A name as it is written counts more than one that only differs in its capitals.
  return new Map([...byName((name) => name.toLowerCase()), ...byName((name) => name)])
}
