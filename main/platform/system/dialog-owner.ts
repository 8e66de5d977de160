/**
 * Keeps a dialog in front of the window that has asked for it. zenity does so with its messages alone: its file dialogs would
 * vanish behind the window as soon as the user clicks it.
 */
import type { ChildProcess } from 'node:child_process'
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

/** The window in which the user works, which is the one whose page has asked for the dialog. Undefined where there is no X server. */
export async function activeXWindow(): Promise<number | undefined> {
  if (process.platform !== 'linux') return undefined
  const asked = withX(async (x) => (await x.read('_NET_ACTIVE_WINDOW'))[0] || undefined)
  return withinTime(ANSWER_LIMIT_MS, asked.catch(() => undefined), undefined)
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
