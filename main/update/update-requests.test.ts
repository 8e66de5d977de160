import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterAll, expect, it, vi } from 'vitest'
import { setUserDataFolder } from '../core/user-data-folder.ts'
import { registerUpdateRequests } from './update-requests.ts'

vi.mock('#shared/settings/build-settings.ts', async (importOriginal) => ({
  ...(await importOriginal<object>()),
  UPDATE_FEED_BASE_URL: 'https://updates.example',
}))

const folder = await mkdtemp(path.join(tmpdir(), 'orvelle-update-start-'))
afterAll(() => rm(folder, { recursive: true }))

it('checks for a new version once the program has started, and tells the window that is open then', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  setUserDataFolder(folder)
  const fetch = vi.fn(async (_address: string) => new Response('version: 0.0.1'))
  vi.stubGlobal('fetch', fetch)
  const scheduleStartupUpdateCheck = registerUpdateRequests({ program: path.join(folder, 'orvelle'), quitForUpdate: async () => {}, startsAgain: () => true })
  const send = vi.fn()
  scheduleStartupUpdateCheck(() => ({ id: 1, send }))
  expect(fetch).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(60_000)
  expect(fetch.mock.calls.map(([address]) => address)).toEqual([expect.stringMatching(/^https:\/\/updates\.example\/latest.*\.yml$/)])
  await vi.waitFor(() => expect(send).toHaveBeenCalledWith('app:updateNotAvailable', undefined))
  vi.useRealTimers()
})
