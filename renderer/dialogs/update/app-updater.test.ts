/*
 * Checks with fake timers that the first look for a new version comes once and late, and that its
 * failure leaves the state idle.
 */
import { installHost } from '../../../tests/host-stub.ts'
import { expect, it, vi } from 'vitest'
import { appUpdate, followUpdates } from './app-updater.ts'

it('asks once after the start whether there is a new version, and shows nothing when nobody answers', async () => {
  vi.useFakeTimers()
  const checkForUpdates = vi.fn(async () => ({ status: 'error' as const, message: 'offline' }))
  const listen = () => () => {}
  installHost({ checkForUpdates, onUpdateAvailable: listen, onUpdateDownloadProgress: listen, onUpdateDownloaded: listen, onUpdateError: listen })
  const stop = followUpdates()
  // Five seconds fall short of the twenty that the first check waits. Sixty more go well past it,
  // and a single call shows that it does not repeat.
  await vi.advanceTimersByTimeAsync(5000)
  expect(checkForUpdates).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(60_000)
  expect([checkForUpdates.mock.calls.length, appUpdate.getState().state.kind]).toEqual([1, 'idle'])
  stop()
  // Ends at once, before the timer is due, so the count stays at one.
  followUpdates()()
  await vi.advanceTimersByTimeAsync(60_000)
  expect(checkForUpdates).toHaveBeenCalledOnce()
  vi.useRealTimers()
})
