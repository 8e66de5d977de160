/** Adds to the list what somebody copies into the opened folders after they were read. */
import { stat } from 'node:fs/promises'
import path from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { systemPath } from '../../workers/header-parse/raw-names.ts'
import { readIncompleteFiles } from './incomplete-files.ts'

const LOOK_AGAIN_MS = 3000
/** A copy may wait so long for an answer of its user, or for a large file. */
const COPY_PAUSES_MS = 60 * 60_000

/** Looks again until the folders rest, less often the longer nothing has come. `listFound` answers the files found so far. */
export async function followCopy(
  tops: readonly string[],
  listFound: () => Iterable<string>,
  signal: AbortSignal,
  lookForMore?: () => Promise<void>,
): Promise<void> {
  let tookMs = 0
  try {
    for (;;) {
      const rested = await restOf(new Set([...tops, ...Array.from(listFound(), (filePath) => path.dirname(filePath))]))
      if (rested > COPY_PAUSES_MS) return
      // A large share takes minutes to list, and the user's images come from it, too.
      await delay(Math.max(LOOK_AGAIN_MS, rested / 10, tookMs * 3), undefined, { signal })
      const began = performance.now()
      await readIncompleteFiles()
      await lookForMore?.()
      tookMs = performance.now() - began
    }
  } catch {
    // The user has opened something else, or removed the drive.
  }
}

/** How long ago the last of them changed. The clock of a network drive may be ahead. */
async function restOf(folders: Iterable<string>): Promise<number> {
  let rested = Infinity
  for (const folder of folders) rested = Math.min(rested, Math.abs(Date.now() - (await stat(systemPath(folder))).ctimeMs))
  return rested
}
