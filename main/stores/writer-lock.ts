/** Lets one writer at a time use a store: tasks of this process wait in line, and a lock keeps out other processes. */
import { setTimeout as wait } from 'node:timers/promises'
import { lockAlone, type Release } from '../core/process-lock.ts'
import { createWorkQueue, type WorkQueue } from '../core/work-queue.ts'

async function lock(guarded: string, patienceMs: number): Promise<Release> {
  const end = performance.now() + patienceMs
  for (;;) {
    const release = await lockAlone(guarded)
    if (release) return release
    if (performance.now() > end) throw new Error('Another running copy of the program keeps this store busy')
    await wait(2 + Math.random() * 8)
  }
}

export function writerLock(guarded: () => string, patienceMs = 10_000): WorkQueue {
  const inLine = createWorkQueue()
  return (task) =>
    inLine(async () => {
      const release = await lock(guarded(), patienceMs)
      try {
        return await task()
      } finally {
        await release()
      }
    })
}
