/** The directory file of a disc, or of a disc's copy. */
import { lstat } from 'node:fs/promises'
import path from 'node:path'
import { systemPath } from '../../workers/header-parse/raw-names.ts'
import { readFolder, type FolderListings } from '../files/walk-files.ts'
import type { FolderEntry } from '../files/windows-folder.ts'

/** An unpacked archive often holds the disc's copy one or two folders down. */
const MAX_DEPTH = 2
/** A tree with more than this is no disc's copy; searching it whole would only delay the first image. */
const MAX_ENTRIES = 20_000
/** Folders listed at the same time, because each answer takes a while, most of all over a network. */
const AT_ONCE = 8

/**
 * The DICOMDIR in the folder itself, else the only one in the folders just below it. What has been listed is put into
 * `listings`, so that a walk that follows need not list it again.
 */
export async function findDicomdir(top: string, listings: FolderListings = new Map()): Promise<string | undefined> {
  // A folder of a hundred thousand files need not be listed for the one whose name is known.
  for (const name of ['DICOMDIR', 'dicomdir']) {
    const file = path.join(top, name)
    if (await lstat(systemPath(file)).then((status) => status.isFile(), () => false)) return file
  }
  const found: string[] = []
  let entries = 0
  let folders = [top]

  const search = async (folder: string, subfolders: string[]) => {
    const listing: FolderEntry[] = []
    const listedAt = performance.now()
    try {
      for await (const portion of readFolder(folder)) {
        entries += portion.length
        if (entries > MAX_ENTRIES) return
        for (const entry of portion) {
          listing.push(entry)
          if (entry.isDirectory()) subfolders.push(path.join(folder, entry.name))
          else if (entry.isFile() && entry.name.toUpperCase() === 'DICOMDIR') found.push(path.join(folder, entry.name))
        }
      }
      listings.set(folder, { entries: listing, listedAt })
    } catch {
      // The walk that follows reports what cannot be read.
    }
  }

  for (let depth = 0; depth <= MAX_DEPTH; depth++) {
    const subfolders: string[] = []
    for (let at = 0; at < folders.length; at += AT_ONCE) {
      await Promise.all(folders.slice(at, at + AT_ONCE).map((folder) => search(folder, subfolders)))
      if (entries > MAX_ENTRIES) return undefined
    }
    if (found.length > 1) return undefined
    if (depth === 0 && found.length === 1) return found[0]
    folders = subfolders
  }
  return found[0]
}
