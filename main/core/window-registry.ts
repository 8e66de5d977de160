/** The live main windows, and the advanced windows that act for them. */
import type { DesktopWindow } from './desktop.ts'
import { dropWindowState } from './window-scope.ts'

const mainWindows = new Map<number, DesktopWindow>()
const children = new Map<number, { readonly window: DesktopWindow; readonly parentId: number }>()

export function registerMainWindow(window: DesktopWindow): void {
  mainWindows.set(window.id, window)
}

/** Call when a main window has closed. Its state is dropped last, so that those who drop it no longer count the window. */
export function mainWindowClosed(windowId: number): void {
  if (mainWindows.delete(windowId)) dropWindowState(windowId)
}

export function liveMainWindows(): DesktopWindow[] {
  return [...mainWindows.values()].filter((window) => !window.isClosed)
}

export const liveMainWindowCount = (): number => liveMainWindows().length

export function getMainWindowById(windowId: number): DesktopWindow | null {
  const window = mainWindows.get(windowId)
  return window && !window.isClosed ? window : null
}

/** The window with the focus, else the newest. */
export function getActiveMainWindow(): DesktopWindow | null {
  const windows = liveMainWindows()
  return windows.find((window) => window.isFocused) ?? windows.at(-1) ?? null
}

export function linkChildWindow(window: DesktopWindow, parentId: number): void {
  children.set(window.id, { window, parentId })
}

export function unlinkChildWindow(childId: number): void {
  children.delete(childId)
}

export function resolveWindowId(senderId: number): number {
  return children.get(senderId)?.parentId ?? senderId
}

/** The window that shows the page: a main window or a child. */
export function getWindowOfPage(pageId: number): DesktopWindow | undefined {
  return mainWindows.get(pageId) ?? children.get(pageId)?.window
}

/** The main window in whose scope a page's request runs. Pages that belong to no main window are refused. */
export function windowIdForRequest(senderId: number, channel: string): number {
  const windowId = resolveWindowId(senderId)
  if (mainWindows.has(windowId)) return windowId
  console.warn(`[ipc] refused a call to "${channel}" from an untrusted sender`)
  throw new Error('IPC_SENDER_DENIED')
}
