/** Reads folders on Windows, where a link is not the only thing that Node calls a link. */
import type { Dirent } from 'node:fs'
import { lstat, readdir } from 'node:fs/promises'
import path from 'node:path'
import { isUnderRoot, realPathOf } from '../access/path-key.ts'

export type FolderEntry = Pick<Dirent, 'name' | 'isFile' | 'isDirectory' | 'isSymbolicLink'>

/** So many entries are looked at before they are handed out. */
const PORTION = 1024

/**
 * Windows tags links, but also files that it keeps in an archive, in the cloud or without their duplicates. Node's `readdir`
 * calls all of these links, and its `opendir` calls links to folders folders, which would lead in a circle.
 */
export async function* readWindowsFolder(folder: string): AsyncGenerator<readonly FolderEntry[], void> {
  const entries = await readdir(folder, { withFileTypes: true })
  for (let at = 0; at < entries.length; at += PORTION) {
    const portion = entries.slice(at, at + PORTION)
    yield await Promise.all(portion.map((entry) => (entry.isSymbolicLink() ? withoutTag(folder, entry) : entry)))
  }
}

/** What the tagged entry is, or the entry itself if it is a link. */
async function withoutTag(folder: string, entry: Dirent): Promise<FolderEntry> {
  const file = path.join(folder, entry.name)
  const status = await lstat(file).catch(() => undefined)
  if (!status || status.isSymbolicLink()) return entry
  // A drive can also be shown as a folder, and that folder may lie on the same drive.
  const isCircle = status.isDirectory() && isUnderRoot(await realPathOf(folder), await realPathOf(file))
  return isCircle ? entry : Object.assign(status, { name: entry.name })
}
