/**
 * Brings the user's settings to the disk. The browser gathers changes for a second, and then only hands them to the system, which
 * may hold them in memory for half a minute. A power cut would take back what the user has set in that time.
 */
import { open, readdir } from 'node:fs/promises'
import path from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import type { DevTools, EventParams } from './devtools-pipe.ts'

const LOOK_INTERVAL_MS = 50
/** How long the host looks after a change whether the browser has written it. On a busy computer that may take seconds. */
const LOOK_MS = 10_000

/** Call before the host attaches to the pages, which tell of each change. Answers the function that flushes for the last time. */
export function flushSettings({ on, send }: DevTools, profileFolder: string): () => Promise<void> {
  const folder = path.join(profileFolder, 'Default', 'Local Storage', 'leveldb')
  /** When each file was written for the last time before it was flushed. */
  const flushed = new Map<string, number>()

  async function flush(): Promise<void> {
    // Everything that changes is first appended to a log.
    for (const name of await readdir(folder)) {
      if (!name.endsWith('.log')) continue
      // Windows flushes only files that are open for writing.
      const log = await open(path.join(folder, name), 'r+')
      try {
        const { mtimeMs } = await log.stat()
        if (mtimeMs === flushed.get(name)) continue
        await log.datasync()
        flushed.set(name, mtimeMs)
      } finally {
        await log.close()
      }
    }
  }
  const tryToFlush = () => flush().catch(() => {
    // At the first start there is no such folder yet, and the browser may replace the log at any moment.
  })

  let lookUntil = 0
  let isLooking = false
  async function followChange({ storageId }: Pick<EventParams<'DOMStorage.domStorageItemsCleared'>, 'storageId'>): Promise<void> {
    if (!storageId.isLocalStorage) return
    lookUntil = performance.now() + LOOK_MS
    if (isLooking) return
    isLooking = true
    for (; performance.now() < lookUntil; await delay(LOOK_INTERVAL_MS)) await tryToFlush()
    isLooking = false
  }
  for (const change of ['ItemAdded', 'ItemUpdated', 'ItemRemoved', 'ItemsCleared'] as const) {
    on(`DOMStorage.domStorage${change}`, (event) => void followChange(event))
  }
  on('Target.attachedToTarget', ({ sessionId }) => {
    send('DOMStorage.enable', undefined, sessionId).catch(() => {
      // The page has gone meanwhile.
    })
  })
  return tryToFlush
}
