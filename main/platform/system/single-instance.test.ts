import { createHash } from 'node:crypto'
import { mkdir, mkdtemp, readdir, rm, utimes, writeFile } from 'node:fs/promises'
import { createServer } from 'node:net'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { writerLock } from '../../stores/writer-lock.ts'
import { claimInstance } from './single-instance.ts'

let userData: string
beforeEach(async () => void (userData = await mkdtemp(path.join(tmpdir(), 'orvelle-instance-'))))
afterEach(() => rm(userData, { recursive: true, force: true }))

it('hands over what later starts want to open, and forgets what one that was killed has left', async () => {
  const requests = path.join(userData, 'open-requests')
  await mkdir(requests)
  // The last request seems to come from the future, as after the clock was set back. A power cut has emptied its file.
  for (const [name, text, seconds] of [['killed.json', '{"path":"/old"}', 1], ['unfinished.json.new', '{"path', 1], ['ahead.json', '', 4e9]] as const) {
    await writeFile(path.join(requests, name), text)
    await utimes(path.join(requests, name), seconds, seconds)
  }
  const opened = vi.fn()
  expect(await claimInstance(userData, { path: null }, opened)).toBeDefined()
  expect(await claimInstance(userData, { path: '/new' }, async () => {})).toBeUndefined()
  expect(opened.mock.calls).toEqual([[{ path: '/new', startedAt: performance.timeOrigin }]])
  expect(await readdir(requests)).toEqual([])
})

it('lets the next start run by itself while it still tells why it has failed', async () => {
  const opened = vi.fn()
  const failed = await claimInstance(userData, { path: null }, opened)
  await failed!.leave()
  expect(await claimInstance(userData, { path: '/again' }, async () => {})).toBeDefined()
  expect(opened).not.toHaveBeenCalled()
})

it('lets the next start run by itself if the last window closed before it could open another', async () => {
  const open = vi.fn(() => Promise.reject(new Error('No window is left')))
  const running = await claimInstance(userData, { path: null }, open)
  const next = claimInstance(userData, { path: '/next' }, async () => {})
  await vi.waitFor(() => expect(open).toHaveBeenCalled(), 20_000)
  await running!.leave()
  expect(await next).toBeDefined()
})

/** Every user of the machine can listen on such a name and knows where others keep their data. */
it.runIf(process.platform === 'linux')('cannot be kept out by whoever knows where the data lies', async () => {
  const digest = (file: string) => createHash('sha256').update(file).digest('hex')
  const store = path.join(userData, 'library.json')
  const names = [`orvelle-${digest(userData).slice(0, 32)}`, `orvelle-store-${digest(store)}`]
  const strangers = names.map((name) => createServer().listen(`\0${name}`))
  await Promise.all(strangers.map((server) => server.listening || new Promise((resolve) => server.once('listening', resolve))))
  expect(await writerLock(() => store, 100)(async () => 'saved')).toBe('saved')
  expect(await claimInstance(userData, { path: null }, async () => {})).toBeDefined()
  for (const server of strangers) server.close()
})
