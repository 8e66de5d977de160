/** What a page gets by asking for a file by name, whatever lies under that name. */
import { spawnSync } from 'node:child_process'
import { mkdir, mkdtemp, realpath, rm, symlink, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterEach, beforeAll, beforeEach, expect, it } from 'vitest'
import { clearAllowedReadRoots, setAllowedReadRoots } from '../access/read-allowlist.ts'
import { answerRequest } from '../core/requests.ts'
import { runInWindow } from '../core/window-scope.ts'
import { registerFileReadRequests } from './file-read-requests.ts'
import { clearFileReadCache } from './read-cache.ts'

let root: string
const at = (name: string) => `${root}/${name}`
const read = (name: string) =>
  answerRequest({ id: 1, send: () => {} }, 1, 'fs:readFile', [at(name), { generation: 0 }]).then((bytes) => Buffer.from(bytes as Uint8Array).toString(), String)

beforeAll(registerFileReadRequests)
beforeEach(async () => {
  root = await realpath(await mkdtemp(path.join(tmpdir(), 'orvelle-read-')))
  for (const folder of ['study', 'other/deep']) await mkdir(at(folder), { recursive: true })
  for (const file of ['study/IM1', 'study/IM2', 'other/secret']) await writeFile(at(file), file)
  await symlink(at('other/deep'), at('study/link'), 'junction')
  runInWindow(1, () => setAllowedReadRoots([at('study')]))
})
afterEach(async () => {
  clearFileReadCache(true)
  clearAllowedReadRoots()
  await rm(root, { recursive: true })
})

const DENIED = 'Error: PATH_NOT_GRANTED'

it('follows names as the system does, so that no link with a way back leads out', async () => {
  expect(await read('study/IM1')).toBe('study/IM1')
  expect(await read('study/link/../secret')).toBe(DENIED)
  expect(await read('study/../study/IM2')).toBe('study/IM2')
})

it.skipIf(process.platform === 'win32')('refuses a file that a link has taken the place of since', async () => {
  expect(await read('study/IM1')).toBe('study/IM1')
  runInWindow(1, clearFileReadCache)
  await rm(at('study/IM1'))
  await symlink(at('other/secret'), at('study/IM1'))
  expect(await read('study/IM1')).toBe(DENIED)
})

it.skipIf(process.platform === 'win32')('leaves named pipes alone, which would keep every other read waiting', async () => {
  const pipes = ['a', 'b', 'c', 'd'].map((name) => `study/${name}`)
  spawnSync('mkfifo', pipes.map(at))
  const answers = Promise.all(pipes.map(read))
  expect(await read('study/IM1')).toBe('study/IM1')
  expect(await answers).toEqual(pipes.map(() => 'Error: This is no file that can be read'))
})
