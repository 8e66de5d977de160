/** Tells a window that its source has gone or holds other files by now, and when all is back as it was. */
import { readdir } from 'node:fs/promises'
import path from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import type { Events } from '#bridge/channels.ts'
import { systemPath } from '../../workers/header-parse/raw-names.ts'
import { getMainWindowById } from '../core/window-registry.ts'
import { currentWindowId, isWindowClosed, perWindow } from '../core/window-scope.ts'
import { currentReadGuard } from './read-cache.ts'

const LOOK_INTERVAL_MS = 2000

/** The files that held other objects than those listed, and whether the window waits for a folder to come back. */
const missed = perWindow(() => ({ replaced: new Set<string>(), isWaiting: false }))

const tellWindow = (change: Events['fs:sourceChanged']) => getMainWindowById(currentWindowId())?.send('fs:sourceChanged', change)

/** With a file that a page has asked for, all counts as back once the page gets that one. */
export function tellReplaced(filePath?: string): void {
  if (filePath !== undefined) missed().replaced.add(filePath)
  tellWindow('replaced')
}

/** Call whenever a page has got the file that it expected. */
export function noteFound(filePath: string): void {
  if (missed().replaced.delete(filePath)) tellWindow('back')
}

/** With these errors the system refuses a file that is still there. */
const REFUSALS: readonly unknown[] = ['EACCES', 'EPERM', 'EBUSY', 'EMFILE', 'ENFILE']

/** Where a drive was, an empty folder may stay behind. */
const isGone = (folder: string) => readdir(systemPath(folder)).then((names) => names.length === 0, () => true)

/** Tells the window when not only the file has gone but also its folder, as when a stick is pulled out. */
export async function tellIfGone(filePath: string, error: unknown): Promise<void> {
  const { code } = error as NodeJS.ErrnoException
  if (!code || REFUSALS.includes(code) || isWindowClosed(currentWindowId())) return
  const [waiting, isCurrent] = [missed(), currentReadGuard()]
  const folder = path.dirname(filePath)
  if (!(await isGone(folder))) return
  tellWindow('gone')
  if (waiting.isWaiting) return
  waiting.isWaiting = true
  do await wait(LOOK_INTERVAL_MS, undefined, { ref: false })
  while (isCurrent() && (await isGone(folder)))
  waiting.isWaiting = false
  if (isCurrent()) tellWindow('back')
}
