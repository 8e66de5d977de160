/**
 * One running program for each user-data folder. A later start leaves what it was asked to open in a folder that
 * only the same user can write to, waits until the running program has taken it, and ends.
 */
import { randomUUID } from 'node:crypto'
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, statSync, watch, writeFileSync } from 'node:fs'
import { rename } from 'node:fs/promises'
import path from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { lockAlone } from '../../core/process-lock.ts'
import { retryWhileBusy } from '../../core/retry-while-busy.ts'
import { startFailure } from '../../core/start-failure.ts'
import { withinTime } from '../../core/time-limit.ts'
import { OWN_FILE, OWN_FOLDER } from '../../core/user-data-folder.ts'

/** A program that is just ending holds the lock until its browser has ended. */
const PATIENCE_MS = 10_000
const RETRY_MS = 20
/** How often the requests are read when the system does not report new files. */
const READ_INTERVAL_MS = 500

type OpenRequest = { readonly path: string | null }
/** `startedAt` is when the later start began. */
type LaterStart = OpenRequest & { readonly startedAt: number }

export type Instance = {
  /** Takes no more requests: later starts wait until this process has ended, and then run themselves. */
  retire(): void
  /** Gives the place up: the next start runs at once, also while this process still tells the user why it has failed. */
  leave(): Promise<void>
}

/** The files of the requests whose start still waits. Removes the others, which were left by starts that were killed. */
function waitingRequests(folder: string): string[] {
  const waiting: string[] = []
  for (const name of readdirSync(folder)) {
    const file = path.join(folder, name)
    const age = Date.now() - (statSync(file, { throwIfNoEntry: false })?.mtimeMs ?? 0)
    if (Math.abs(age) >= PATIENCE_MS) rmSync(file, { force: true })
    // A request gets this ending only when it has been written as a whole.
    else if (name.endsWith('.json')) waiting.push(file)
  }
  return waiting
}

function watchFolder(folder: string, onChange: () => void): void {
  const checkRegularly = () => void setInterval(onChange, READ_INTERVAL_MS).unref()
  try {
    mkdirSync(folder, OWN_FOLDER)
    watch(folder, { persistent: false }, onChange).on('error', checkRegularly)
  } catch {
    checkRegularly()
  }
}

/** Makes this the only running program. If there is one already, it takes the request over, and the answer is undefined. */
export async function claimInstance(
  userData: string,
  request: OpenRequest,
  opened: (request: LaterStart) => Promise<void>,
): Promise<Instance | undefined> {
  const requests = path.join(userData, 'open-requests')
  const own = path.join(requests, `${randomUUID()}.json`)
  let isRetired = false
  const taken = new Set<string>()
  async function open(file: string): Promise<void> {
    taken.add(file)
    // The first window, or the last of many, may take longer than the start waits.
    await withinTime(PATIENCE_MS / 2, opened(JSON.parse(readFileSync(file, 'utf8')) as LaterStart), undefined)
    rmSync(file, { force: true })
  }
  const openRequested = () => {
    if (isRetired || !existsSync(requests)) return
    // Where the last window closes meanwhile, none can open. The start then waits for this process to end, and runs by itself.
    for (const file of waitingRequests(requests)) if (!taken.has(file)) void open(file).catch((error: unknown) => console.warn('[instance] a further start finds no window:', error))
  }

  let isLeft = false
  const leaveRequest = async () => {
    mkdirSync(requests, OWN_FOLDER)
    // Written under another name first, because the running program may read the folder at any moment.
    writeFileSync(`${own}.new`, JSON.stringify({ ...request, startedAt: performance.timeOrigin } satisfies LaterStart), OWN_FILE)
    await retryWhileBusy(() => rename(`${own}.new`, own))
    isLeft = true
  }
  try {
    for (const end = Date.now() + PATIENCE_MS; Date.now() < end; await delay(RETRY_MS)) {
      const release = await lockAlone(path.join(userData, 'instance'))
      if (release) {
        rmSync(own, { force: true })
        watchFolder(requests, openRequested)
        openRequested()
        const retire = () => void (isRetired = true)
        return {
          retire,
          leave() {
            retire()
            return release()
          },
        }
      }
      // Written only when another program runs, so that a full disk does not keep the first one from starting.
      if (!isLeft) await leaveRequest()
      else if (!existsSync(own)) return undefined
    }
  } finally {
    rmSync(own, { force: true })
  }
  throw await startFailure('notAnswering')
}
