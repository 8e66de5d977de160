import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { Desktop, DesktopWindow } from '../core/desktop.ts'
import { offerToClose, withdrawOffer } from './hung-window.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

it.each<[string, answersAfterMs: number, choice: number, asked: number, closed: number]>([
  ['that hangs for good, if the user wants it', Infinity, 1, 1, 1],
  ['that hangs for good, but not as long as he waits', Infinity, 0, 2, 0],
  ['that hangs for good, but not if he cancels', Infinity, 2, 2, 0],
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

it('asks about each of several windows that hang, one after another', async () => {
  const closed: number[] = []
  const windows = [1, 2].map((id) => ({ id, close: () => void closed.push(id) }) as unknown as DesktopWindow)
  let open = 0
  const showMessage = async () => {
    expect(++open).toBe(1)
    await new Promise((resolve) => setTimeout(resolve, 5000))
    open--
    return 1
  }
  for (const window of windows) offerToClose({ showMessage } as unknown as Desktop, window)
  await vi.advanceTimersByTimeAsync(45_000)
  expect(closed).toEqual([1, 2])
})
