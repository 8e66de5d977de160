/**
 * A power cut can empty files that were complete: the system writes them out up to half a minute later. Flushing
 * thousands of them would keep the user waiting, so a note stands beside a new folder until that time is over.
 */
import { rm, stat, writeFile } from 'node:fs/promises'
import { uptime } from 'node:os'

const SETTLING_MS = 60_000

const noteOf = (folder: string) => `${folder}.settling`

/** Call before the folder gets its final name. */
export async function noteSettling(folder: string): Promise<void> {
  await writeFile(noteOf(folder), '')
  setTimeout(() => {
    rm(noteOf(folder), { force: true }).catch(() => {
      // The folder counts as unsettled, and is filled anew after the next start of the computer.
    })
  }, SETTLING_MS).unref()
}

/** False when the computer has started anew since the files were written, perhaps with its clock set back, and nobody saw them settle. */
export async function hasSettled(folder: string): Promise<boolean> {
  const note = await stat(noteOf(folder)).catch(() => undefined)
  if (!note) return true
  const ageMs = Date.now() - note.mtimeMs
  return ageMs > -SETTLING_MS && ageMs < uptime() * 1000
}

export async function removeWithNote(folder: string): Promise<void> {
  await rm(folder, { recursive: true, force: true })
  await rm(noteOf(folder), { force: true })
}
