/** Saves a file where the user wants it. An earlier file of that name stays as it is until the new one is complete. */
import { randomUUID } from 'node:crypto'
import { rmSync } from 'node:fs'
import { open, readdir, realpath, rename, rm, stat } from 'node:fs/promises'
import path from 'node:path'
import { retryWhileBusy } from '../stores/store-file.ts'

/** Files that are being written, by their temporary names. */
const unfinished = new Map<string, Promise<void>>()

/** A younger file may still be written by another copy of the program. */
const ABANDONED_MS = 60 * 60_000

/** Removes the unfinished files of programs that were killed. They are large, hidden, and pictures of patients. */
async function removeAbandoned(folder: string): Promise<void> {
  for (const name of await readdir(folder)) {
    const file = path.join(folder, name)
    if (/^\.orvelle-[\w-]+\.part$/.test(name) && (await stat(file)).mtimeMs < Date.now() - ABANDONED_MS) await rm(file, { force: true })
  }
}

type Write = (temporary: string) => Promise<unknown>

/** `write` writes the file under a temporary name, which it is given. Until the file gets its final name, the signal can stop it. */
export async function replaceFile(destination: string, write: Write, signal?: AbortSignal): Promise<void> {
  // When the user chose a link, the file behind it is replaced, and the link stays.
  const file = await realpath(destination).catch(() => destination)
  const temporary = path.join(path.dirname(file), `.orvelle-${randomUUID()}.part`)
  const writing = writeAndRename(file, temporary, write, signal).finally(() => unfinished.delete(temporary))
  unfinished.set(temporary, writing)
  await writing
  void removeAbandoned(path.dirname(file)).catch(() => {
    // The next export to this folder tries again.
  })
}

async function writeAndRename(file: string, temporary: string, write: Write, signal?: AbortSignal): Promise<void> {
  try {
    await write(temporary)
    // Some drives report only now that they are full.
    const handle = await open(temporary, 'r+')
    await handle.sync().finally(() => handle.close())
    // On a slow drive the writing takes minutes, in which the user may have cancelled.
    signal?.throwIfAborted()
    await retryWhileBusy(() => rename(temporary, file))
  } finally {
    await rm(temporary, { force: true }).catch(() => {
      // The drive has been removed, and the file with it.
    })
  }
}

export const exportsWritten = () => Promise.allSettled(unfinished.values())

/** Synchronous, because it is called at the end of the program. */
export function removeUnfinishedFiles(): void {
  for (const file of unfinished.keys()) {
    try {
      rmSync(file, { force: true })
    } catch {
      // A later export to the same folder removes the file.
    }
  }
}
