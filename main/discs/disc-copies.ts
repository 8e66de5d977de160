/**
 * Files read from a disc are copied to the computer's own disk for as long as the window has the disc open. Those that
 * memory has no room for need not be read from the slow disc again. The copies are images of patients, so none may be left:
 * they are deleted when the window opens something else, when the program ends and when it starts.
 */
import { mkdir, readFile, rm, statfs, writeFile } from 'node:fs/promises'
import path from 'node:path'
import { OWN_FILE, OWN_FOLDER, userDataFolder } from '../core/user-data-folder.ts'
import { currentWindowId } from '../core/window-scope.ts'
import { createWorkQueue } from '../core/work-queue.ts'

/** Copies leave this much of the user's own disk free. */
const SPARE_BYTES = 1024 ** 3

type DiscCopies = {
  /** Reads the copy of a file, or answers undefined if there is none. */
  read(file: string): Promise<Uint8Array | undefined>
  keep(file: string, bytes: Uint8Array): Promise<void>
  discard(): Promise<void>
}

const copiesFolder = () => path.join(userDataFolder(), 'cd-cache')

/** Folders come and go one after the other, so that none is made while it is removed. */
const inLine = createWorkQueue()

/** Retries cover copies that are still being written. */
const remove = (folder: string) => inLine(() => rm(folder, { recursive: true, force: true, maxRetries: 5 }))

/** Call at start-up: a run that was killed leaves its copies behind. */
export const removeAllDiscCopies = () => remove(copiesFolder())

/** Settles when no folder is being removed any more. */
export const discCopiesSettled = () => inLine(async () => {})

export function createDiscCopies(): DiscCopies {
  const folder = path.join(copiesFolder(), `s-${currentWindowId()}-${Date.now().toString(36)}`)
  const made = inLine(() => mkdir(folder, OWN_FOLDER))
  made.catch((error: unknown) => console.warn('[disc] no copies will be kept:', (error as NodeJS.ErrnoException).code))
  /** By file. A copy is entered when it has been written completely. */
  const copies = new Map<string, string>()
  let count = 0

  return {
    async read(file) {
      const copy = copies.get(file)
      return copy === undefined ? undefined : readFile(copy).catch(() => undefined)
    },
    async keep(file, bytes) {
      const copy = path.join(folder, String(count++))
      try {
        await made
        const { bavail, bsize } = await statfs(folder)
        if (bavail * bsize < bytes.length + SPARE_BYTES) return
        await writeFile(copy, bytes, OWN_FILE)
        copies.set(file, copy)
      } catch {
        // Without a copy the file is read from the disc again.
        await rm(copy, { force: true }).catch(() => undefined)
      }
    },
    discard() {
      copies.clear()
      return remove(folder)
    },
  }
}
