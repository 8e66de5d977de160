import { statSync } from 'node:fs'
import { uptime } from 'node:os'
import path from 'node:path'

/** Windows notes each start and shutdown in this file. */
function notedByWindows(): number {
  try {
    return statSync(path.join(process.env.SystemRoot ?? 'C:\\Windows', 'bootstat.dat')).mtimeMs
  } catch {
    return 0
  }
}

/**
 * When the computer has started, in milliseconds since 1970, where it announces no shutdown. Linux does, so there a run that was cut
 * short without a notice has not ended by one. Windows usually only puts its core to sleep when it is shut down, and
 * then counts on as if it had never stopped.
 */
export function systemStartedAt(): number | undefined {
  if (process.platform === 'linux') return undefined
  const counted = Date.now() - uptime() * 1000
  return process.platform === 'win32' ? Math.max(counted, notedByWindows()) : counted
}
