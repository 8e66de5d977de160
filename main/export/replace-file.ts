/** Saves a file where the user wants it. An earlier file of that name stays as it is until the new one is complete. */
import { rmSync } from 'node:fs'
import { open, realpath, rename } from 'node:fs/promises'
import path from 'node:path'
import { retryWhileBusy } from '../core/retry-while-busy.ts'
import { noteUnfinished, removeLeftExports } from './left-exports.ts'
import { temporaryFileName } from './unfinished-names.ts'

/** Files that are being written, by their temporary names. */
const unfinished = new Map<string, Promise<void>>()

type Write = (temporary: string) => Promise<unknown>

/** `write` writes the file under a temporary name, which it is given. Until the file gets its final name, the signal can stop it. */
export async function replaceFile(destination: string, write: Write, signal?: AbortSignal): Promise<void> {
  // When the user chose a link, the file behind it is replaced, and the link stays.
  const file = await realpath(destination).catch(() => destination)
  const temporary = path.join(path.dirname(file), temporaryFileName())
  const writing = writeAndRename(file, temporary, write, signal).finally(() => unfinished.delete(temporary))
  unfinished.set(temporary, writing)
  await writing
  // A drive that was missing at the start may be there now.
  void removeLeftExports()
}

async function writeAndRename(file: string, temporary: string, write: Write, signal?: AbortSignal): Promise<void> {
  const removeTemporary = await noteUnfinished(temporary)
  try {
    await write(temporary)
    // Some drives report only now that they are full.
    const handle = await retryWhileBusy(() => open(temporary, 'r+'))
    await handle.sync().finally(() => handle.close())
    // On a slow drive the writing takes minutes, in which the user may have cancelled.
    signal?.throwIfAborted()
    await retryWhileBusy(() => rename(temporary, file))
  } finally {
    await removeTemporary().catch(() => {
      // A temporary file that cannot be removed now is removed by the next export, or when the program starts again.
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
      // A temporary file that cannot be removed now is removed when the program starts again.
    }
  }
}
