/**
 * Brings the user's settings to the disk. The browser keeps them in a file that it only hands to the system, which may hold it
 * in memory for half a minute, and a power cut would take back what the user has set in that time.
 */
import { open, readdir } from 'node:fs/promises'
import path from 'node:path'

const INTERVAL_MS = 1000

/** Answers the function that does this for the last time. */
export function flushSettings(profileFolder: string): () => Promise<void> {
  const folder = path.join(profileFolder, 'Default', 'Local Storage', 'leveldb')
  let flushedAt = 0

  async function flush(): Promise<void> {
    // Everything that changes is first appended to a log.
    for (const name of await readdir(folder)) {
      if (!name.endsWith('.log')) continue
      // Windows flushes only files that are open for writing.
      const log = await open(path.join(folder, name), 'r+')
      try {
        const { mtimeMs } = await log.stat()
        if (mtimeMs <= flushedAt) continue
        await log.datasync()
        flushedAt = mtimeMs
      } finally {
        await log.close()
      }
    }
  }
  const tryToFlush = () => flush().catch(() => {
    // At the first start there is no such folder yet, and the browser may replace the log at any moment.
  })

  const timer = setInterval(() => void tryToFlush(), INTERVAL_MS).unref()
  return () => {
    clearInterval(timer)
    return tryToFlush()
  }
}
