/**
 * Keeps a dialog in front of the window that has asked for it. zenity does so with its messages alone: its file dialogs would
 * vanish behind the window as soon as the user clicks it.
 */
import type { ChildProcess } from 'node:child_process'
import { readFile } from 'node:fs/promises'
import { setTimeout as delay } from 'node:timers/promises'
import { withinTime } from '../../core/time-limit.ts'
import { connectToX, type XServer } from './x-server.ts'

const ANSWER_LIMIT_MS = 1000
const APPEAR_LIMIT_MS = 10_000
const LOOK_INTERVAL_MS = 50

async function withX<T>(work: (x: XServer) => Promise<T>): Promise<T> {
  const x = await connectToX()
  return work(x).finally(() => x.close())
}

/** Whether the host has started the process, which is then the browser. */
const isOwn = async (processId: number | undefined) =>
  processId !== undefined && (await readFile(`/proc/${processId}/status`, 'utf8')).includes(`\nPPid:\t${process.pid}\n`)

/**
 * The window in which the user works, or else the program's own one on top: a film asks for its place once it is ready, and the user may
 * be in another program by then. Undefined where there is no X server.
 */
export async function ownXWindow(): Promise<number | undefined> {
  if (process.platform !== 'linux') return undefined
  const asked = withX(async (x) => {
    const [active] = await x.read('_NET_ACTIVE_WINDOW')
    for (const window of [active, ...(await x.read('_NET_CLIENT_LIST_STACKING')).toReversed()]) {
      if (window && (await isOwn((await x.read('_NET_WM_PID', window))[0]).catch(() => false))) return window
    }
    return active || undefined
  })
  return withinTime(ANSWER_LIMIT_MS, asked.catch(() => undefined), undefined)
}

/**
 * Tells a dialog, by its environment, when the user has left its owner for another program. Desktops then leave the keys there: they
 * would else name the file, and Enter would save it.
 */
export async function startTimeFrom(owner: number): Promise<Readonly<Record<string, string>>> {
  const asked = withX(async (x): Promise<Record<string, string>> => {
    if ((await x.read('_NET_ACTIVE_WINDOW'))[0] === owner) return {}
    const [lastUse] = await x.read('_NET_WM_USER_TIME', owner)
    return lastUse ? { DESKTOP_STARTUP_ID: `_TIME${lastUse}` } : {}
  })
  return withinTime(ANSWER_LIMIT_MS, asked.catch(() => ({})), {})
}

/** Waits for the window of the dialog's process, and gives it its owner. */
export async function keepInFront(dialog: ChildProcess, owner: number): Promise<void> {
  const end = Date.now() + APPEAR_LIMIT_MS
  await withX(async (x) => {
    for (; dialog.exitCode === null && dialog.signalCode === null && Date.now() < end; await delay(LOOK_INTERVAL_MS)) {
      for (const window of await x.read('_NET_CLIENT_LIST')) {
        const [processId] = await x.read('_NET_WM_PID', window)
        if (processId === dialog.pid) return x.setOwner(window, owner)
      }
    }
  })
}
