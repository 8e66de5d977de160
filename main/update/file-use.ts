/**
 * Tells other processes that this one needs a file, for as long as it lives. That takes no right to write, because a program
 * that one user has installed is also run by others.
 */
import { randomUUID } from 'node:crypto'
import { closeSync, constants, openSync, readFileSync, statSync } from 'node:fs'
import { createServer } from 'node:net'
import { OPEN_ALONE } from '../core/process-lock.ts'

/** macOS keeps others from opening a file alone only if it was opened with this flag. Node has no constant for it. */
const OPEN_SHARED: Partial<Record<NodeJS.Platform, number>> = { darwin: 0x10 | constants.O_NONBLOCK }

/** On Linux each process that uses the file listens on a socket with a name of this beginning. Such a name is no file, and ends with its process. */
function socketName(file: string): string {
  const { dev, ino } = statSync(file, { bigint: true })
  return `orvelle-uses-${dev}-${ino}-`
}

export function markInUse(file: string): void {
  if (process.platform !== 'linux') {
    // `openSync` answers a mere number, which stays open until the process ends.
    openSync(file, constants.O_RDONLY | (OPEN_SHARED[process.platform] ?? 0))
    return
  }
  const server = createServer((socket) => socket.destroy())
  server.on('error', (error) => console.warn('[file-use] others do not see that a file is in use:', error))
  server.listen(`\0${socketName(file)}${randomUUID()}`).unref()
}

/** Whether a living process has marked the file, be it this one. In doubt it counts as used. */
export function isInUse(file: string): boolean {
  try {
    if (process.platform === 'linux') return readFileSync('/proc/net/unix', 'latin1').includes(`@${socketName(file)}`)
    closeSync(openSync(file, constants.O_RDONLY | (OPEN_ALONE[process.platform] ?? 0)))
    return false
  } catch {
    return true
  }
}
