/** Puts a file where the user wants it. What was there before stays whole until the new one is complete. */
import { randomUUID } from 'node:crypto'
import { rmSync } from 'node:fs'
import { open, readdir, realpath, rename, rm, stat } from 'node:fs/promises'
import path from 'node:path'
import { retryWhileBusy } from '../stores/store-file.ts'

/** Files on their way to their place, by the names that they have until then. */
const unfinished = new Map<string, Promise<void>>()

/** Somebody else's file that is still growing is younger. */
const ABANDONED_MS = 60 * 60_000

/** What a program that was killed has left beside the files that it was saving: pictures of patients, hidden and large. */
async function removeAbandoned(folder: string): Promise<void> {
  for (const name of await readdir(folder)) {
    const file = path.join(folder, name)
    if (/^\.orvelle-[\w-]+\.part$/.test(name) && (await stat(file)).mtimeMs < Date.now() - ABANDONED_MS) await rm(file, { force: true })
  }
}

type Write = (temporary: string) => Promise<unknown>

/** `write` makes the file under the name that it gets. Until it is in its place, the signal can stop it. */
export async function replaceFile(destination: string, write: Write, signal?: AbortSignal): Promise<void> {
  // A link goes on pointing at its file.
  const file = await realpath(destination).catch(() => destination)
  const temporary = path.join(path.dirname(file), `.orvelle-${randomUUID()}.part`)
  const placing = placeFile(file, temporary, write, signal).finally(() => unfinished.delete(temporary))
  unfinished.set(temporary, placing)
  await placing
  void removeAbandoned(path.dirname(file)).catch(() => {
    // The next one that is saved here tries again.
  })
}

async function placeFile(file: string, temporary: string, write: Write, signal?: AbortSignal): Promise<void> {
  try {
    await write(temporary)
    // Some drives say only now that they are full.
    const handle = await open(temporary, 'r+')
    await handle.sync().finally(() => handle.close())
    // On a slow drive the user had minutes to change his mind.
    signal?.throwIfAborted()
    await retryWhileBusy(() => rename(temporary, file))
  } finally {
    await rm(temporary, { force: true }).catch(() => {
      // The drive is gone, and the file with it.
    })
  }
}

export const exportsWritten = () => Promise.allSettled(unfinished.values())

/** For the end of the program. */
export function removeUnfinishedFiles(): void {
  for (const file of unfinished.keys()) {
    try {
      rmSync(file, { force: true })
    } catch {
      // Nobody is left to hear of it.
    }
  }
}
