/**
 * One writer at a time. Tasks of this process wait in line; other processes are kept out by a lock that the
 * system lifts when its holder dies, so that a crash never leaves one behind.
 */
import { createHash } from 'node:crypto'
import { constants } from 'node:fs'
import { mkdir, open } from 'node:fs/promises'
import { createServer } from 'node:net'
import path from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { createWorkQueue, type WorkQueue } from '../core/work-queue.ts'

type Release = () => Promise<void>

/** A name that only one process can listen on: an abstract socket on Linux, a named pipe on Windows. */
function listenAlone(place: string): Promise<Release | undefined> {
  const id = `orvelle-store-${createHash('sha256').update(path.resolve(place)).digest('hex')}`
  const server = createServer((socket) => socket.destroy())
  return new Promise((resolve, reject) => {
    server.once('error', (error: NodeJS.ErrnoException) => (error.code === 'EADDRINUSE' ? resolve(undefined) : reject(error)))
    server.listen(process.platform === 'win32' ? `\\\\.\\pipe\\${id}` : `\0${id}`, () => {
      resolve(() => new Promise((released) => server.close(() => released())))
    })
  })
}

/** macOS has no such names, but opens a file for one process alone. Node has no constant for that flag. */
async function openAlone(place: string): Promise<Release | undefined> {
  const MACOS_O_EXLOCK = 0x20
  await mkdir(path.dirname(place), { recursive: true })
  try {
    const file = await open(`${place}.lock`, constants.O_RDWR | constants.O_CREAT | constants.O_NONBLOCK | MACOS_O_EXLOCK)
    return () => file.close()
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'EAGAIN') return undefined
    throw error
  }
}

async function lock(place: string, patienceMs: number): Promise<Release> {
  const end = performance.now() + patienceMs
  for (;;) {
    const release = await (process.platform === 'darwin' ? openAlone(place) : listenAlone(place))
    if (release) return release
    if (performance.now() > end) throw new Error('Another running copy of the program keeps this store busy')
    await wait(2 + Math.random() * 8)
  }
}

export function writerLock(place: () => string, patienceMs = 10_000): WorkQueue {
  const inTurn = createWorkQueue()
  return (task) =>
    inTurn(async () => {
      const release = await lock(place(), patienceMs)
      try {
        return await task()
      } finally {
        await release()
      }
    })
}
