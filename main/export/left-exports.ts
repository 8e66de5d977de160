/**
 * Notes what exports have on the disk before they are done, so that it is removed even after the program was killed: these are
 * pictures of patients. Only one program at a time uses the user-data folder, so what is noted there and does not belong to
 * this run was left behind.
 */
import { randomUUID } from 'node:crypto'
import { access, readdir, rm } from 'node:fs/promises'
import path from 'node:path'
import { userDataFolder } from '../core/user-data-folder.ts'
import { readStoreFile, writeStoreFile } from '../stores/store-file.ts'
import { isUnfinishedExport } from './unfinished-names.ts'

const notesFolder = () => path.join(userDataFolder(), 'unfinished-exports')

/** The names of the notes that this run of the program has written. Their exports are still under way. */
const own = new Set<string>()

/** Removes the noted file or folder, and then the note. */
async function remove(file: string, note: string, isStrict = false): Promise<void> {
  const hasFolder = await access(path.dirname(file)).then(() => true, () => false)
  // The drive may come back, and the file with it. But who clears all data wants no paths to be kept either.
  if (!hasFolder && !isStrict) return
  await rm(file, { recursive: true, force: true, maxRetries: 5 })
  await rm(note, { force: true })
}

/** Call it before any picture is written to the path. Answers the function that removes what is there. */
export async function noteUnfinished(file: string): Promise<() => Promise<void>> {
  const id = randomUUID()
  const note = path.join(notesFolder(), `${id}.json`)
  own.add(id)
  await writeStoreFile(note, JSON.stringify({ file })).catch((error: NodeJS.ErrnoException) => {
    // An export to another drive is still possible when the one with the user's data is full.
    console.warn('[export] not noted:', error.code)
  })
  return () => {
    own.delete(id)
    return remove(file, note)
  }
}

async function removeNoted(note: string, isStrict: boolean): Promise<void> {
  const stored = await readStoreFile(note)
  const file = stored.state === 'read' ? String(stored.json.file) : ''
  if (isUnfinishedExport(path.basename(file))) await remove(file, note, isStrict)
  else await rm(note, { force: true })
}

/** Removes what earlier runs have left. When strict, it fails if something cannot be removed. */
export async function removeLeftExports(isStrict = false): Promise<void> {
  const names = await readdir(notesFolder()).catch(() => [])
  const left = names.filter((name) => !own.has(name.split('.')[0]!)).map((name) => path.join(notesFolder(), name))
  const removals = await Promise.allSettled(left.map((note) => removeNoted(note, isStrict)))
  const failed = removals.find((removal) => removal.status === 'rejected')
  if (failed && isStrict) throw failed.reason
}
