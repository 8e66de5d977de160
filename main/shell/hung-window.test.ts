import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { Desktop, DesktopWindow } from '../core/desktop.ts'
import { offerToClose, withdrawOffer } from './hung-window.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

it.each<[string, answersAfterMs: number, choice: number, asked: number, closed: number]>([
  ['that hangs for good, if the user wants it', Infinity, 1, 1, 1],
  ['that hangs for good, but not if he waits', Infinity, 0, 1, 0],
  ['that answers while he reads, whatever he presses then', 40_000, 1, 1, 0],
  ['that was only busy, about which he is not even asked', 20_000, 1, 0, 0],
])('closes a window %s', async (_, answersAfterMs, choice, asked, closed) => {
  const close = vi.fn()
  const window = { id: 1, close } as unknown as DesktopWindow
  const showMessage = vi.fn(() => new Promise((resolve) => setTimeout(resolve, 20_000, choice)))
  offerToClose({ showMessage } as unknown as Desktop, window)
  if (answersAfterMs < Infinity) setTimeout(withdrawOffer, answersAfterMs, window)
  await vi.advanceTimersByTimeAsync(100_000)
  expect([showMessage.mock.calls.length, close.mock.calls.length]).toEqual([asked, closed])
})
