/**
 * A long export arrives piece by piece, because it would not fit into memory. Its pictures, or its video, are kept in a
 * temporary folder until the user says where the result goes. All windows share the sessions.
 */
import { randomUUID } from 'node:crypto'
import { rmSync } from 'node:fs'
import { mkdir, open, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { retryWhileBusy } from '../core/retry-while-busy.ts'
import { OWN_FOLDER } from '../core/user-data-folder.ts'
import { currentWindowId, isWindowClosed, onWindowClosed } from '../core/window-scope.ts'
import { createWorkQueue, type WorkQueue } from '../core/work-queue.ts'
import { noteUnfinished } from './left-exports.ts'
import { sessionFolderName } from './unfinished-names.ts'

const SESSION_MAX_AGE_MS = 30 * 60_000

export const sessionLimits = { bytes: 64 * 1024 ** 3, files: 100_000 }

export type ExportSession = {
  readonly dir: string
  /** Aborted once the session has ended. */
  readonly signal: AbortSignal
  /** The sum of all accepted pieces, also of those that a later one has overwritten. */
  readonly bytes: number
  readonly files: number
}

type OpenSession = {
  -readonly [Field in keyof ExportSession]: ExportSession[Field]
} & {
  readonly end: AbortController
  readonly inLine: WorkQueue
  readonly windowId: number
  readonly removeFolder: () => Promise<void>
  lastActivityAt: number
  /** How many requests are not answered yet. One may be waiting for the user, who can leave a save dialog open for hours. */
  waiting: number
}

const sessions = new Map<string, OpenSession>()

export const sessionFolders = (): string[] => [...sessions.values()].map(({ dir }) => dir)

export async function beginExportSession(): Promise<string> {
  await sweepIdleSessions()
  const id = randomUUID()
  const dir = path.join(tmpdir(), sessionFolderName(id))
  // Windows may delete the temporary folder of a remote session that lasts for more than a week. It is made again here.
  const noted = mkdir(dir, OWN_FOLDER).then(() => noteUnfinished(dir))
  const removeFolder = async () => (await noted)()
  const end = new AbortController()
  // Entered before the folder is there, because a sweep removes those of this process that belong to no session.
  sessions.set(id, {
    dir, removeFolder, signal: end.signal, end, inLine: createWorkQueue(), windowId: currentWindowId(), lastActivityAt: Date.now(), waiting: 0, bytes: 0, files: 0,
  })
  await noted.catch((error: unknown) => {
    sessions.delete(id)
    throw error
  })
  return id
}

/** Undefined when there is no such session. While the work goes on, the session does not count as idle. */
export async function inExportSession<T>(id: string, work: (session: ExportSession) => Promise<T>): Promise<T | undefined> {
  const session = sessions.get(id)
  if (!session) return undefined
  session.waiting += 1
  try {
    return await work(session)
  } finally {
    session.waiting -= 1
    session.lastActivityAt = Date.now()
    void sweepIdleSessions()
  }
}

async function write(id: string, missing: string, work: (session: OpenSession) => Promise<void>): Promise<void> {
  const isThere = await inExportSession(id, () => {
    const session = sessions.get(id)!
    return session.inLine(async () => {
      if (session.signal.aborted) return false
      await work(session)
      return true
    })
  })
  if (!isThere) throw new Error(missing)
}

export function writeExportFrame(id: string, fileName: string, data: Uint8Array): Promise<void> {
  return write(id, 'Export session not found', async (session) => {
    if (session.bytes + data.length > sessionLimits.bytes || session.files >= sessionLimits.files) {
      throw new Error('Export session too large')
    }
    await writeFile(path.join(session.dir, path.basename(fileName)), data)
    session.bytes += data.length
    session.files += 1
  })
}

export const videoFile = ({ dir }: ExportSession): string => path.join(dir, 'video.part')

/** Chunks may come in any order, because the beginning of a video file is often written last. */
export function writeVideoChunk(id: string, position: number, data: Uint8Array): Promise<void> {
  const refusal = 'Invalid video session'
  return write(id, refusal, async (session) => {
    if (session.bytes + data.length > sessionLimits.bytes) throw new Error(refusal)
    session.bytes += data.length
    const isFirst = session.files++ === 0
    const file = await retryWhileBusy(() => open(videoFile(session), isFirst ? 'wx+' : 'r+'))
    try {
      for (let done = 0; done < data.length; ) {
        const { bytesWritten } = await file.write(data, done, data.length - done, position + done)
        if (bytesWritten === 0) throw new Error('Incomplete video write')
        done += bytesWritten
      }
    } finally {
      await file.close()
    }
  })
}

export async function cancelExportSession(id: string): Promise<void> {
  const session = sessions.get(id)
  if (!session) return
  sessions.delete(id)
  session.end.abort()
  // A write that is under way has to end first, because it would create the folder again.
  await session.inLine(session.removeFolder).catch(() => {
    // A folder that cannot be removed now is removed by the next sweep.
  })
}

export const cancelAllSessions = () => Promise.all([...sessions.keys()].map(cancelExportSession))

function isIdle({ waiting, windowId, lastActivityAt }: OpenSession): boolean {
  return waiting === 0 && (isWindowClosed(windowId) || Date.now() - lastActivityAt >= SESSION_MAX_AGE_MS)
}

export async function sweepIdleSessions(): Promise<void> {
  await Promise.all([...sessions].map(([id, session]) => isIdle(session) && cancelExportSession(id)))
}
onWindowClosed(() => void sweepIdleSessions())

/** Synchronous, because it is called at the end of the program. */
export function removeSessionFoldersNow(): void {
  for (const { dir, end } of sessions.values()) {
    end.abort()
    try {
      rmSync(dir, { recursive: true, force: true, maxRetries: 5 })
    } catch {
      // A folder that cannot be removed now is removed when the program starts again.
    }
  }
  sessions.clear()
}
