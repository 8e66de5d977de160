/**
 * The system writes new files to the disk up to half a minute later, so a power cut can empty files that seemed complete.
 * To flush thousands of them would keep the user waiting. Instead a note lies beside a new folder until its files are safe.
 */
import { rm, stat, writeFile } from 'node:fs/promises'
import { uptime } from 'node:os'

const SETTLING_MS = 60_000

const noteOf = (folder: string) => `${folder}.settling`

/** Notes that a folder may not be wholly on the disk yet. Call before the folder gets its final name. */
export async function noteSettling(folder: string): Promise<void> {
  await writeFile(noteOf(folder), '')
  setTimeout(() => {
    rm(noteOf(folder), { force: true }).catch(() => {
      // While the note is there, the folder is not trusted after a restart of the computer, and will be filled anew.
    })
  }, SETTLING_MS).unref()
}

/** False when the computer has restarted before the files were safe. Its clock may have been set back since. */
export async function hasSettled(folder: string): Promise<boolean> {
  const note = await stat(noteOf(folder)).catch(() => undefined)
  if (!note) return true
  const ageMs = Date.now() - note.mtimeMs
  return ageMs > -SETTLING_MS && ageMs < uptime() * 1000
}

export async function removeWithNote(folder: string): Promise<void> {
  await rm(folder, { recursive: true, force: true, maxRetries: 5 })
  await rm(noteOf(folder), { force: true })
}
