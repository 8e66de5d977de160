/**
 * A power cut can empty files that were complete a moment before. Flushing thousands of them first would keep the
 * user waiting, so it happens while the folder is already in use; until it is done, a note beside the folder says so.
 */
import { open, readdir, rm, stat, writeFile } from 'node:fs/promises'
import { uptime } from 'node:os'
import path from 'node:path'

const noteOf = (folder: string) => `${folder}.unflushed`

/** Call before the folder gets its final name. */
export async function noteUnflushed(folder: string): Promise<void> {
  await writeFile(noteOf(folder), '')
}

export async function flushLate(folder: string): Promise<void> {
  try {
    for (const item of await readdir(folder, { recursive: true, withFileTypes: true })) {
      if (!item.isFile()) continue
      // Windows flushes only what is open for writing.
      const file = await open(path.join(item.parentPath, item.name), 'r+')
      await file.sync().finally(() => file.close())
    }
    await rm(noteOf(folder), { force: true })
  } catch {
    // Removed meanwhile, or not flushed: the note stays and stands for that.
  }
}

/** False when the computer has started anew since files were written that may not have reached the disk. */
export async function hasOutlastedRestarts(folder: string): Promise<boolean> {
  const note = await stat(noteOf(folder)).catch(() => undefined)
  return !note || note.mtimeMs > Date.now() - uptime() * 1000
}

export async function removeWithNote(folder: string): Promise<void> {
  await rm(folder, { recursive: true, force: true })
  await rm(noteOf(folder), { force: true })
}
