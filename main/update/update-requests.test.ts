import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterAll, expect, it, vi } from 'vitest'
import { version } from '../../package.json'

const settings = vi.hoisted(() => ({ publicKey: '' }))
vi.mock('#shared/settings/build-settings.ts', async (importOriginal) => ({
  ...(await importOriginal<object>()),
  UPDATE_FEED_BASE_URL: 'https://updates.example',
  get UPDATE_PUBLIC_KEY() {
    return settings.publicKey
  },
}))

const folder = await mkdtemp(path.join(tmpdir(), 'orvelle-update-start-'))
await mkdir(path.join(folder, 'versions', version, 'host'), { recursive: true })
await writeFile(path.join(folder, 'versions', version, 'host/put-in-place.js'), '')
afterAll(() => rm(folder, { recursive: true }))

/** Each build registers its requests anew. */
async function start(publicKey: string) {
  settings.publicKey = publicKey
  vi.resetModules()
  const { setUserDataFolder } = await import('../core/user-data-folder.ts')
  const { registerUpdateRequests, scheduleStartupUpdateCheck } = await import('./update-requests.ts')
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  setUserDataFolder(folder)
  const fetch = vi.fn(async (_address: string) => new Response('version: 0.0.1'))
  vi.stubGlobal('fetch', fetch)
  registerUpdateRequests({ program: path.join(folder, 'orvelle'), quitForUpdate: async () => {}, startsAgain: () => true })
  const send = vi.fn()
  scheduleStartupUpdateCheck(() => ({ id: 1, send }))
  return { fetch, send }
}

it('checks for a new version once the program has started, and tells the window that is open then', async () => {
  const { fetch, send } = await start('key')
  expect(fetch).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(60_000)
  expect(fetch.mock.calls.map(([address]) => address)).toEqual([expect.stringMatching(/^https:\/\/updates\.example\/latest.*\.yml$/)])
  await vi.waitFor(() => expect(send).toHaveBeenCalledWith('app:updateNotAvailable', undefined))
  vi.useRealTimers()
})

it('looks for no new version when the build could not tell who has published it', async () => {
  const { fetch } = await start('')
  await vi.advanceTimersByTimeAsync(60_000)
  expect(fetch).not.toHaveBeenCalled()
  vi.useRealTimers()
})
