/** Adds to the list what somebody copies into the opened folders after they were read. */
import { stat } from 'node:fs/promises'
import path from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { systemPath } from '../../workers/header-parse/raw-names.ts'
import { readIncompleteFiles } from './incomplete-files.ts'

const LOOK_AGAIN_MS = 3000
/** A large file may take so long until the next one comes. */
const COPY_PAUSES_MS = 60_000

/** Looks again until the folders rest. `listFound` answers the files found so far. */
export async function followCopy(
  tops: readonly string[],
  listFound: () => Iterable<string>,
  signal: AbortSignal,
  lookForMore?: () => Promise<void>,
): Promise<void> {
  try {
    for (;;) {
      const rested = await restOf(new Set([...tops, ...Array.from(listFound(), (filePath) => path.dirname(filePath))]))
      if (rested > COPY_PAUSES_MS) return
      await delay(LOOK_AGAIN_MS, undefined, { signal })
      await readIncompleteFiles()
      await lookForMore?.()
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
