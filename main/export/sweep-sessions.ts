/** Removes what exports have left in the temporary folder, also after a crash: these are pictures of patients. */
import { lstat, readdir, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { removeLeftExports } from './left-exports.ts'
import { cancelAllSessions, SESSION_DIR_PREFIX, sessionFolders, sweepIdleSessions } from './export-sessions.ts'

const OWNER_PID = new RegExp(`^${SESSION_DIR_PREFIX}p(\\d+)-`)

function isOtherLiveProcess(name: string): boolean {
  const owner = Number(OWNER_PID.exec(name)?.[1] ?? 0)
  if (!owner || owner === process.pid) return false
  try {
    // Signal 0 does nothing but tell whether the process exists.
    return process.kill(owner, 0)
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === 'EPERM'
  }
}

/** Users of one computer may share the temporary folder. Another user's exports are left alone. */
async function isOwn(folder: string): Promise<boolean> {
  if (!process.getuid) return true
  return lstat(folder).then(({ uid }) => uid === process.getuid!(), () => false)
}

/** When strict, it also ends the sessions that are open, and fails when something cannot be removed. */
export async function sweepExportFolders(isStrict = false): Promise<void> {
  await sweepIdleSessions()
  if (isStrict) await cancelAllSessions()
  await removeLeftExports(isStrict)
  const live = new Set(sessionFolders())
  const names = await readdir(tmpdir()).catch((error: unknown) => {
    if (isStrict) throw error
    return []
  })
  const left = names.filter((name) => name.startsWith(SESSION_DIR_PREFIX) && !isOtherLiveProcess(name))
  await Promise.all(
    left.map(async (name) => {
      const folder = path.join(tmpdir(), name)
      if (live.has(folder) || !(await isOwn(folder))) return
      await rm(folder, { recursive: true, force: true }).catch((error: unknown) => {
        if (isStrict) throw error
      })
    }),
  )
}
