/*
 * Registers the update requests as a packaged program does and asks for a check in the name of a
 * page. `fetch` is replaced, so its calls show whether the check went out to the feed.
 */
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterAll, expect, it, vi } from 'vitest'
import { version } from '../../package.json'

/**
 * `vi.mock` is moved above the imports, so what its factory uses has to be made by `vi.hoisted`.
 */
const settings = vi.hoisted(() => ({ publicKey: '' }))
vi.mock('#shared/settings/build-settings.ts', async (importOriginal) => ({
  ...(await importOriginal<object>()),
  UPDATE_FEED_BASE_URL: 'https://updates.example',
  // A getter, so that the key is read when it is needed and each test can set its own.
  get UPDATE_PUBLIC_KEY() {
    return settings.publicKey
  },
}))

/**
 * Serves both as the program's folder and as the user data folder.
 */
const folder = await mkdtemp(path.join(tmpdir(), 'orvelle-update-start-'))
await mkdir(path.join(folder, 'versions', version, 'host'), { recursive: true })
await writeFile(path.join(folder, 'versions', version, 'host/put-in-place.js'), '')
afterAll(() => rm(folder, { recursive: true }))

/** Each build registers its requests anew. */
async function start(publicKey: string) {
  settings.publicKey = publicKey
  // Without this the second test would get the modules of the first, which chose their service
  // with the other key.
  vi.resetModules()
  const { answerRequest } = await import('../core/requests.ts')
  const { setUserDataFolder } = await import('../core/user-data-folder.ts')
  const { registerUpdateRequests } = await import('./update-requests.ts')
  setUserDataFolder(folder)
  const fetch = vi.fn(async (_address: string) => new Response('version: 0.0.1'))
  // Must come before the registration, which hands the global `fetch` of that moment to the
  // service.
  vi.stubGlobal('fetch', fetch)
  registerUpdateRequests({ program: path.join(folder, 'orvelle'), quitForUpdate: async () => {}, startsAgain: () => true })
  const send = vi.fn()
  const check = () => answerRequest({ id: 1, send }, 1, 'app:checkForUpdates', [])
  return { fetch, send, check }
}

it('looks for a new version when a page asks, and tells that page', async () => {
  const { fetch, send, check } = await start('key')
  expect(fetch).not.toHaveBeenCalled()
  await check()
  expect(fetch.mock.calls.map(([address]) => address)).toEqual([expect.stringMatching(/^https:\/\/updates\.example\/latest.*\.yml$/)])
  expect(send).toHaveBeenCalledWith('app:updateNotAvailable', undefined)
})

it('looks for no new version when the build could not tell who has published it', async () => {
  const { fetch, check } = await start('')
  await check()
  expect(fetch).not.toHaveBeenCalled()
})
