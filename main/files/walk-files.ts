/** Lists every file below a folder, and hands out the first ones while it still searches for others. */
import type { Dirent } from 'node:fs'
import { opendir } from 'node:fs/promises'
import path from 'node:path'
import { isSystemLeftover } from '#shared/system-leftovers.ts'
import { nameOfBytes, systemPath } from '../../workers/header-parse/raw-names.ts'
import { readWindowsFolder, type FolderEntry } from './windows-folder.ts'

/** Files of a huge folder are handed out in such portions, so that nobody waits for the whole listing. */
const BATCH_SIZE = 1024

const naturalOrder = new Intl.Collator('en', { numeric: true })

/** How discs name the folders that hold images, and those that hold the viewer delivered with them. */
const LIKELY_IMAGES = /^(dicom|dcm|images?|pat?\d+|st\d+|se?\d+|series.*|stud(y|ies).*|\d+)$/i
const LIKELY_PROGRAMS = /^(bin|docs?|help|html|java|jre.*|lib|plugins?|programs?|runtime|viewer.*|windows|\..*)$/i

function folderRank(name: string): number {
  if (LIKELY_IMAGES.test(name)) return 0
  return LIKELY_PROGRAMS.test(name) ? 2 : 1
}

function compareFolders(a: string, b: string): number {
  return folderRank(a) - folderRank(b) || naturalOrder.compare(a, b)
}

/** Up to macOS 13, a file that only iCloud holds has left this behind. By its own name it counts as unreadable until it has come back. */
const IN_CLOUD = /^\.(.+)\.icloud$/

type SkipReason = 'unreadable' | 'link'
/** What folders held at the time `listedAt`, by `performance.now()`. */
export type FolderListings = Map<string, { readonly entries: readonly FolderEntry[]; readonly listedAt: number }>
/** A listing older than this is not used: files may still be arriving, and a scan may take minutes. */
const LISTING_LASTS_MS = 1000

/** What the folder holds, in portions, without what only systems have put there. */
export async function* readFolder(folder: string): AsyncGenerator<readonly FolderEntry[], void> {
  const portions = process.platform === 'win32' ? readWindowsFolder(folder) : readPortions(folder)
  for await (const entries of portions) yield entries.filter(({ name }) => !isSystemLeftover(name))
}

async function* readPortions(folder: string): AsyncGenerator<readonly FolderEntry[], void> {
  const listing = await opendir(systemPath(folder), { bufferSize: BATCH_SIZE, encoding: 'buffer' as never })
  try {
    for (let entry = await listing.read(); entry; entry = await listing.read()) {
      const entries: Dirent[] = []
      // The read above has fetched a whole buffer of entries. To await each of them would take several times as long.
      for (let next: Dirent | null = entry; next; next = entries.length < BATCH_SIZE ? listing.readSync() : null) {
        next.name = nameOfBytes(next.name as never)
        entries.push(next)
      }
      yield entries
    }
  } finally {
    await listing.close()
  }
}

/**
 * Yields the paths of the folder's files in portions, its own files before those of its subfolders. Links are not
 * followed; `onSkipped` hears of them and of subfolders that cannot be read. A top folder that cannot be read is an error.
 */
export async function* walkFiles(
  top: string,
  onSkipped: (skipped: string, reason: SkipReason) => void,
  listings: FolderListings = new Map(),
): AsyncGenerator<readonly string[], void> {
  const waiting = [top]
  for (let folder = waiting.pop(); folder !== undefined; folder = waiting.pop()) {
    const subfolders: string[] = []
    try {
      const known = listings.get(folder)
      const isFresh = known && performance.now() - known.listedAt < LISTING_LASTS_MS
      yield* listFolder(folder, isFresh ? [known.entries] : readFolder(folder), subfolders, onSkipped)
    } catch (error) {
      if (folder === top) throw error
      onSkipped(folder, 'unreadable')
    }
    subfolders.sort((a, b) => compareFolders(b, a))
    for (const name of subfolders) waiting.push(path.join(folder, name))
  }
}

async function* listFolder(
  folder: string,
  portions: Iterable<readonly FolderEntry[]> | AsyncIterable<readonly FolderEntry[]>,
  subfolders: string[],
  onSkipped: (skipped: string, reason: SkipReason) => void,
): AsyncGenerator<readonly string[], void> {
  let files: string[] = []
  const start = path.join(folder, path.sep)
  const inOrder = () => files.toSorted(naturalOrder.compare).map((name) => start + name)
  for await (const entries of portions) {
    for (const entry of entries) {
      if (entry.isDirectory()) subfolders.push(entry.name)
      if (entry.isSymbolicLink()) onSkipped(path.join(folder, entry.name), 'link')
      if (!entry.isFile()) continue
      files.push(entry.name.replace(IN_CLOUD, '$1'))
      if (files.length < BATCH_SIZE) continue
      yield inOrder()
      files = []
    }
  }
  if (files.length > 0) yield inOrder()
}
