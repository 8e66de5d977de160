/**
 * Virus scanners, backups and the system's search hold files for a moment after these were written. Windows then lets nobody
 * rename them, or the folder around them.
 */
import { rename } from 'node:fs/promises'
import { setTimeout as wait } from 'node:timers/promises'

const FILE_DELAYS_MS = [50, 150, 400]
/** Among thousands of new files, a scanner may hold one or another for seconds. */
const FOLDER_DELAYS_MS = [...FILE_DELAYS_MS, 1000, 2000, 4000]

export async function retryWhileBusy<T>(work: () => Promise<T>, delays: readonly number[] = FILE_DELAYS_MS): Promise<T> {
  for (const delay of delays) {
    try {
      return await work()
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code === 'ENOENT') throw error
      await wait(delay)
    }
  }
  return work()
}

/** Gives a folder that has just been filled its final name. */
export function renameFolder(from: string, to: string): Promise<void> {
  return retryWhileBusy(() => rename(from, to), FOLDER_DELAYS_MS)
}
