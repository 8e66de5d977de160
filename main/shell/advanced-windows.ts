/**
 * Advanced windows: they show a series of a main window as MPR, in 3-D or along a curve. A main window has one at most,
 * which reads the main window's files and runs in its scope.
 */
import { ADVANCED_WINDOW_KINDS, advancedWindowKinds } from '#shared/windows/advanced-window-kinds.ts'
import { holdsAny, type HeldWork } from '#shared/windows/held-work.ts'
import type { AdvancedViewerSession, AdvancedWindowKind, OpenWindowReply } from '#shared/windows/window-records.ts'
import type { Desktop, DesktopWindow, WorkArea } from '../core/desktop.ts'
import { localDataGuard } from '../core/local-data-guard.ts'
import { handle } from '../core/requests.ts'
import { getMainWindowById, linkChildWindow, unlinkChildWindow } from '../core/window-registry.ts'
import { currentWindowId, onWindowClosed, perWindow, runInWindow } from '../core/window-scope.ts'
import { createWorkQueue } from '../core/work-queue.ts'
import { pinFilePaths, unpinAllFilePaths } from '../files/read-cache.ts'
import { validateAdvancedViewerSession } from './check-advanced-session.ts'

const MIN_WIDTH = 960
const MIN_HEIGHT = 640
/** How much of the screen the window takes, so that its parent stays in sight. */
const FILL = 0.9

type AdvancedWindow = {
  readonly window: DesktopWindow
  session: AdvancedViewerSession
  /** What the user has made in it and not saved. */
  work: HeldWork
  /** Whether the user was in it when it began to close. He may also close it from elsewhere, and stays there. */
  hadFocus?: boolean
}

/** By the id of the main window. A window is removed as soon as it is told to close. */
const advancedWindows = new Map<number, AdvancedWindow>()
/** A second request waits until the first has its window. */
const openings = perWindow(createWorkQueue)

export function advancedWindowBounds(area: WorkArea): WorkArea {
  const width = Math.max(Math.min(MIN_WIDTH, area.width), Math.round(area.width * FILL))
  const height = Math.max(Math.min(MIN_HEIGHT, area.height), Math.round(area.height * FILL))
  const x = Math.round(area.x + (area.width - width) / 2)
  const y = Math.round(area.y + (area.height - height) / 2)
  return { x, y, width, height }
}

function tellWork(parentId: number, work: HeldWork): void {
  getMainWindowById(parentId)?.send('viewer:advancedWindowWork', work)
}

/** From now on the main window can have another one. What the user has made in this one goes with it. */
function dropWindow(parentId: number): void {
  const open = advancedWindows.get(parentId)
  advancedWindows.delete(parentId)
  // Otherwise the system may choose the program that the user looked at meanwhile, which would get his next keys.
  if (open?.window.isFocused) getMainWindowById(parentId)?.focus()
  if (open && holdsAny(open.work)) tellWork(parentId, {})
}

/** Call with what a page says that it holds. Its main window asks about that too, since both close together. */
export function noteAdvancedWork(pageId: number, work: HeldWork): void {
  for (const [parentId, open] of advancedWindows) {
    if (open.window.id !== pageId) continue
    open.work = work
    tellWork(parentId, work)
  }
}

/** If the user would lose work, the window's page asks him, and then closes the window by itself. */
export function advancedWindowMayClose(window: DesktopWindow): boolean {
  const open = [...advancedWindows.values()].find((each) => each.window === window)
  if (open) open.hadFocus = window.isFocused
  return !open || !holdsAny(open.work) || !window.send('viewer:closeAsked', undefined)
}

/** The main window's page goes back to its own view, and the series' files need no longer stay in memory. */
function tellParent(parentId: number): void {
  const parent = getMainWindowById(parentId)
  if (!parent) return
  runInWindow(parentId, unpinAllFilePaths)
  parent.send('viewer:advancedWindowClosed', undefined)
}

export function closeAdvancedWindow(parentId = currentWindowId()): void {
  const open = advancedWindows.get(parentId)
  if (!open) return
  dropWindow(parentId)
  open.window.close()
  tellParent(parentId)
}

onWindowClosed(closeAdvancedWindow)

export function advancedWindowKind(pageId: number): AdvancedWindowKind | undefined {
  return [...advancedWindows.values()].find((open) => open.window.id === pageId)?.session.kind
}

/** What the main window's advanced window works on. */
export const advancedSession = (): AdvancedViewerSession | undefined => advancedWindows.get(currentWindowId())?.session

/** Call when the page of any window has loaded, also after a reload: an advanced one gets its session, and a main one hears of the work there. */
export function advancedWindowReady(window: DesktopWindow): void {
  for (const [parentId, open] of advancedWindows) {
    if (open.window === window) window.send('viewer:initSession', open.session)
    else if (parentId === window.id && holdsAny(open.work)) tellWork(parentId, open.work)
  }
}

/** Call when any window has closed. A window that another has replaced is no longer in the list, and its parent is not told. */
export function advancedWindowClosed(window: DesktopWindow): void {
  unlinkChildWindow(window.id)
  for (const [parentId, open] of advancedWindows) {
    if (open.window !== window) continue
    dropWindow(parentId)
    tellParent(parentId)
    // The user closed it by its title bar, and the focus has gone already.
    if (open.hadFocus) getMainWindowById(parentId)?.focus()
  }
}

async function createAdvancedWindow(desktop: Desktop, parentId: number, kind: AdvancedWindowKind): Promise<DesktopWindow> {
  const { x, y, width, height } = advancedWindowBounds(await desktop.workArea(getMainWindowById(parentId) ?? undefined))
  return desktop.openWindow({
    fragment: ADVANCED_WINDOW_KINDS[kind].route,
    width,
    height,
    position: { x, y },
    minWidth: MIN_WIDTH,
    minHeight: MIN_HEIGHT,
    maximised: false,
  })
}

async function openWindowFor(
  desktop: Desktop,
  parentId: number,
  kind: AdvancedWindowKind,
  session: AdvancedViewerSession,
): Promise<OpenWindowReply> {
  const isCurrent = localDataGuard()
  const open = advancedWindows.get(parentId)
  if (open && !open.window.isClosed && open.session.kind === kind && open.session.seriesInstanceUID === session.seriesInstanceUID) {
    open.session = session
    if (!session.isUnasked) open.window.focus()
    open.window.send('viewer:initSession', session)
    return { ok: true }
  }
  // The rest of a series comes by itself. The user may have closed the window that it was meant for, or opened another.
  if (session.isUnasked) return { ok: false, reason: 'closed' }
  dropWindow(parentId)
  open?.window.close()

  const window = await createAdvancedWindow(desktop, parentId, kind).catch((error: unknown) => {
    if (open) tellParent(parentId)
    throw error
  })
  if (!getMainWindowById(parentId) || !isCurrent()) {
    window.close()
    return { ok: false, reason: 'closed' }
  }
  linkChildWindow(window, parentId)
  advancedWindows.set(parentId, { window, session, work: {} })
  return { ok: true }
}

async function openAdvancedViewerWindow(desktop: Desktop, kind: AdvancedWindowKind, raw: unknown): Promise<OpenWindowReply> {
  const check = validateAdvancedViewerSession(typeof raw === 'object' && !Array.isArray(raw) ? raw && { ...raw, kind } : raw)
  if (!check.ok) return check
  const parentId = currentWindowId()
  return openings()(() => openWindowFor(desktop, parentId, kind, check.session))
}

type Opening = `viewer:${(typeof ADVANCED_WINDOW_KINDS)[AdvancedWindowKind]['launch']}`

export function registerAdvancedWindowRequests(desktop: Desktop) {
  const openings = advancedWindowKinds.map((kind) => {
    const { launch, refusal } = ADVANCED_WINDOW_KINDS[kind]
    const open = async (session: unknown) => (refusal ? { ok: false, reason: refusal } : openAdvancedViewerWindow(desktop, kind, session))
    return [`viewer:${launch}`, open]
  })
  return handle({
    ...(Object.fromEntries(openings) as Record<Opening, (session: unknown) => Promise<OpenWindowReply>>),
    'viewer:closeAdvancedWindow': () => {
      closeAdvancedWindow()
      return { ok: true }
    },
    'cache:pinSeriesPaths': (paths) => {
      if (!Array.isArray(paths)) return { ok: false }
      pinFilePaths(paths.filter((path) => typeof path === 'string'))
      return { ok: true }
    },
  })
}
