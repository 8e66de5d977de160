/**
 * One running program for each user-data folder. A later start leaves what it was asked to open in a folder that
 * only the same user can write to, waits until the running program has taken it, and ends.
 */
import { randomUUID } from 'node:crypto'
import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync, rmSync, statSync, watch, writeFileSync } from 'node:fs'
import path from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { lockAlone } from '../../core/process-lock.ts'

/** A program that is just ending keeps the place until its browser has gone. */
const PATIENCE_MS = 10_000
const RETRY_MS = 20
/** Where the system does not tell of new files. */
const LOOK_INTERVAL_MS = 500

type OpenRequest = { readonly path: string | null }

export type Instance = {
  /** Later starts wait from now on, and take the place once this process has ended. */
  retire(): void
}

/** Takes the requests away and answers those whose user still waits: a start that was killed has left its own for good. */
function takeRequests(folder: string): OpenRequest[] {
  return readdirSync(folder).flatMap((name) => {
    const file = path.join(folder, name)
    const age = Date.now() - (statSync(file, { throwIfNoEntry: false })?.mtimeMs ?? 0)
    const isWaiting = Math.abs(age) < PATIENCE_MS
    // What is still being written gets its final name in a moment.
    if (isWaiting && !name.endsWith('.json')) return []
    const text = isWaiting ? readFileSync(file, 'utf8') : ''
    rmSync(file, { force: true })
    return isWaiting ? [JSON.parse(text) as OpenRequest] : []
  })
}

function watchFolder(folder: string, look: () => void): void {
  const lookRegularly = () => void setInterval(look, LOOK_INTERVAL_MS).unref()
  try {
    mkdirSync(folder, { recursive: true, mode: 0o700 })
    watch(folder, { persistent: false }, look).on('error', lookRegularly)
  } catch {
    lookRegularly()
  }
}

/** Answers nothing once the running program has taken the request over. */
export async function claimInstance(
  userData: string,
  request: OpenRequest,
  opened: (request: OpenRequest) => void,
): Promise<Instance | undefined> {
  const requests = path.join(userData, 'open-requests')
  const own = path.join(requests, `${randomUUID()}.json`)
  let isRetired = false
  const look = () => {
    if (!isRetired && existsSync(requests)) for (const left of takeRequests(requests)) opened(left)
  }

  let isLeft = false
  const leaveRequest = () => {
    mkdirSync(requests, { recursive: true, mode: 0o700 })
    // Whole at once: the running program may look at any moment.
    writeFileSync(`${own}.new`, JSON.stringify(request), { mode: 0o600 })
    renameSync(`${own}.new`, own)
    isLeft = true
  }
  try {
    for (const end = Date.now() + PATIENCE_MS; Date.now() < end; await delay(RETRY_MS)) {
      if (await lockAlone(path.join(userData, 'instance'))) {
        rmSync(own, { force: true })
        watchFolder(requests, look)
        look()
        return { retire: () => void (isRetired = true) }
      }
      // Not before it is needed: a full disk keeps nobody from starting.
      if (!isLeft) leaveRequest()
      else if (!existsSync(own)) return undefined
    }
  } finally {
    rmSync(own, { force: true })
  }
  throw new Error('Orvelle is already running but does not answer. End it, then start it again.')
}
