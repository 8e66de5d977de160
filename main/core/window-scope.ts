/**
 * Which main window the running code works for. The id is part of the asynchronous context, so it follows a request
 * through every await, timer and queue that its handler starts.
 */
import { AsyncLocalStorage } from 'node:async_hooks'

/** Stands for work outside any request, such as start-up. */
const NO_WINDOW = 0

const scope = new AsyncLocalStorage<number>()
const closeCallbacks: ((windowId: number) => void)[] = []
const closedWindows = new Set<number>()

export function currentWindowId(): number {
  return scope.getStore() ?? NO_WINDOW
}

export function runInWindow<T>(windowId: number, work: () => T): T {
  return scope.run(windowId, work)
}

export const isWindowClosed = (windowId: number): boolean => closedWindows.has(windowId)

export function onWindowClosed(callback: (windowId: number) => void): void {
  closeCallbacks.push(callback)
}

/** Only for the window registry, which first removes the window from the live ones. */
export function dropWindowState(windowId: number): void {
  closedWindows.add(windowId)
  for (const callback of closeCallbacks) callback(windowId)
}

type PerWindow<T> = {
  /** The current window's state, made on first use. Fails once the window has closed, because nothing would end what begins then. */
  (): T
  all(): ReadonlyMap<number, T>
}

/** State that belongs to a main window and goes with it. */
export function perWindow<T>(create: () => T, onDrop?: (state: T) => void): PerWindow<T> {
  const states = new Map<number, T>()
  onWindowClosed((windowId) => {
    const state = states.get(windowId)
    if (!states.delete(windowId)) return
    onDrop?.(state as T)
  })
  const current = (): T => {
    const windowId = currentWindowId()
    if (isWindowClosed(windowId)) throw new Error('WINDOW_CLOSED')
    if (!states.has(windowId)) states.set(windowId, create())
    return states.get(windowId) as T
  }
  return Object.assign(current, { all: () => states })
}
