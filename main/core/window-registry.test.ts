/*
 * Follows windows through registering, linking and closing. Both tests share the registry's module
 * state, so the first must close window 1 before the second can expect no active window.
 */
import { expect, it, vi } from 'vitest'
import type { DesktopWindow } from './desktop.ts'
import {
  getActiveMainWindow, linkChildWindow, liveMainWindowCount, mainWindowClosed, registerMainWindow, unlinkChildWindow, windowIdForRequest,
} from './window-registry.ts'
import { onWindowClosed } from './window-scope.ts'

/**
 * Fills in just the fields that the registry reads.
 */
const window = (id: number, isFocused = false) => ({ id, isFocused, isClosed: false }) as DesktopWindow

it('gives each page the scope of its main window, and strangers none', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  registerMainWindow(window(1))
  linkChildWindow(window(2), 1)
  expect([windowIdForRequest(1, 'x:y'), windowIdForRequest(2, 'x:y')]).toEqual([1, 1])
  expect(() => windowIdForRequest(3, 'x:y')).toThrow('IPC_SENDER_DENIED')
  expect(warn).toHaveBeenCalledWith('[ipc] refused a call to "x:y" from an untrusted sender')

  const countsAtClosing: number[] = []
  // Runs inside `mainWindowClosed`, when the window has already left the map, hence 0 and not 1.
  onWindowClosed(() => countsAtClosing.push(liveMainWindowCount()))
  mainWindowClosed(1)
  expect(countsAtClosing).toEqual([0])
  // Page 2 is still linked, but its parent 1 is no longer registered.
  expect(() => windowIdForRequest(2, 'x:y')).toThrow('IPC_SENDER_DENIED')
  unlinkChildWindow(2)
  warn.mockRestore()
})

it('prefers the focused window, else the newest', () => {
  expect(getActiveMainWindow()).toBeNull()
  registerMainWindow(window(4))
  registerMainWindow(window(5))
  expect(getActiveMainWindow()?.id).toBe(5)
  registerMainWindow(window(6, true))
  registerMainWindow(window(7))
  // Focus on 6 outweighs the newer 7.
  expect(getActiveMainWindow()?.id).toBe(6)
})
