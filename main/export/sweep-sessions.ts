/** Removes what exports have left in the temporary folder, also after a crash: these are pictures of patients. */
import { lstat, readdir, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { removeLeftExports } from './left-exports.ts'
import { cancelAllSessions, sessionFolders, sweepIdleSessions } from './export-sessions.ts'
import { sessionOwner } from './unfinished-names.ts'

function isOtherLiveProcess(id: number): boolean {
  if (id === process.pid) return false
  try {
    // Signal 0 does nothing but tell whether the process exists.
    return process.kill(id, 0)
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === 'EPERM'
  }
}

function isLeftName(name: string): boolean {
  const owner = sessionOwner(name)
  return owner !== undefined && !isOtherLiveProcess(owner)
}

/** Users of one computer may share the temporary folder. Another user's exports are left alone. */
async function isOwnFolder(folder: string): Promise<boolean> {
  const found = await lstat(folder).catch(() => undefined)
  return found !== undefined && found.isDirectory() && (!process.getuid || found.uid === process.getuid())
}

/** When strict, it also ends the sessions that are open, and fails when something cannot be removed. */
export async function sweepExportFolders(isStrict = false): Promise<void> {
  await sweepIdleSessions()
  if (isStrict) await cancelAllSessions()
  await removeLeftExports(isStrict)
  const names = await readdir(tmpdir()).catch((error: unknown) => {
    if (isStrict) throw error
    return []
  })
  await Promise.all(
    names.filter(isLeftName).map(async (name) => {
      const folder = path.join(tmpdir(), name)
      if (!(await isOwnFolder(folder)) || sessionFolders().includes(folder)) return
      await rm(folder, { recursive: true, force: true }).catch((error: unknown) => {
        if (isStrict) throw error
      })
    }),
  )
}
