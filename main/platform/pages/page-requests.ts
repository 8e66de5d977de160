/** Answers what a page asks of the host. */
import type { ToHost } from '#bridge/wire.ts'
import type { DesktopWindow, WindowEvents } from '../../core/desktop.ts'
import { answer, type PageConnection } from './page-connection.ts'
import type { PageSession } from './page-session.ts'

type PageRequest = Extract<ToHost, { kind: 'request' | 'droppedFiles' }>

/** A page could name any path as that of a dropped file, so the browser is asked for the paths and the page's own are refused. */
export function answerPage(from: PageConnection, message: PageRequest, window: DesktopWindow, page: PageSession, events: WindowEvents): void {
  void answer(from, message.id, async () => {
    if (message.kind === 'droppedFiles') return events.request(window, 'fs:grantDroppedPaths', [await droppedPaths(page, message.id)])
    if (message.channel === 'fs:grantDroppedPaths') throw new Error('NOT_AVAILABLE')
    return events.request(window, message.channel, message.args)
  })
}

function droppedPaths(page: PageSession, id: number): Promise<string[]> {
  // The id comes from the page and becomes part of a script.
  const key = Number(id)
  return page.pathsOfFiles(`(() => { const files = droppedFiles.get(${key}); droppedFiles.delete(${key}); return files })()`)
}
