import { mkdir, mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import type { RequestArguments, RequestChannel, RequestReply } from '#bridge/channels.ts'
import type { SourceType } from '#shared/studies/library-records.ts'
import { makeZip } from '../../tests/stores/make-zip.ts'
import { parseFileHeader } from '../../workers/header-parse/parse-file.ts'
import { clearGrantedPaths, grantPath, isGrantedPath } from '../access/path-grants.ts'
import { isPathAllowedForRead } from '../access/read-allowlist.ts'
import { whileClearingLocalData } from '../core/local-data-guard.ts'
import { answerRequest } from '../core/requests.ts'
import { setUserDataFolder } from '../core/user-data-folder.ts'
import { runInWindow } from '../core/window-scope.ts'
import { type OpticalMount, setDiscDrives } from '../discs/disc-drives.ts'
import { clearZipCache } from '../stores/zip-cache.ts'
import { registerLibraryRequests } from './library-requests.ts'
import { clearLibraryStore } from './library-store.ts'
import { afterFirstOn, availabilityWithin } from './source-availability.ts'

let userData: string
let storeFile: string

function ask<C extends RequestChannel>(channel: C, ...args: RequestArguments<C>): Promise<RequestReply<C>> {
  return answerRequest({ id: 1, send: () => {} }, 1, channel, args) as Promise<RequestReply<C>>
}

const record = (name: string, sourceType: SourceType = 'folder') =>
  ask('library:record', { sourceType, sourcePath: path.join(userData, name), displayName: '' })

const names = async () => (await ask('library:list')).map(({ displayName }) => displayName)

beforeAll(registerLibraryRequests)

beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: 0 })
  vi.spyOn(console, 'error').mockReturnValue()
  userData = await mkdtemp(path.join(tmpdir(), 'orvelle-library-'))
  storeFile = path.join(userData, 'library.json')
  setUserDataFolder(userData)
  await grantPath(userData)
})

afterEach(async () => {
  vi.useRealTimers()
  clearGrantedPaths()
  await rm(userData, { recursive: true, force: true, maxRetries: 3 })
})

test('a source opened again is the same entry; a name that differs in case is another one here', async () => {
  const first = await record('Study')
  vi.setSystemTime(1000)
  const again = await record(`Study${path.sep}`)
  expect(again).toEqual({ ...first, openedAt: '1970-01-01T00:00:01.000Z' })
  await record('study')
  expect(await names()).toHaveLength(process.platform === 'linux' ? 2 : 1)
})

test('25 recent sources and up to 15 favourites are kept', async () => {
  for (let index = 0; index < 16; index++) {
    vi.setSystemTime(index)
    const { id } = await record(`favourite ${index}`)
    expect(await ask('library:toggleFavourite', id)).toMatchObject(index < 15 ? { ok: true } : { ok: false, code: 'FAVOURITE_LIMIT' })
  }
  for (let index = 16; index < 42; index++) {
    vi.setSystemTime(index)
    await record(`recent ${index}`)
  }
  const kept = await names()
  expect(kept).toHaveLength(40)
  expect(kept.slice(0, 26)).toEqual([...Array.from({ length: 25 }, (_, index) => `recent ${41 - index}`), 'favourite 14'])
  await ask('library:clearHistory')
  expect(await names()).toHaveLength(15)
})

test('what is opened comes first also after the clock was set back', async () => {
  vi.setSystemTime('2040-01-01')
  for (let index = 0; index < 25; index++) await record(`future ${index}`)
  vi.setSystemTime('2030-01-01')
  await record('now')
  expect((await names())[0]).toBe('now')
})

test.each(['{}', 'not JSON', '[]', ''])('a damaged file (%j) is set aside, not lost', async (damaged) => {
  await writeFile(storeFile, damaged)
  expect(await names()).toEqual([])
  const copy = (await readdir(userData)).find((name) => /^library\.json\.corrupt-\d+$/.test(name))
  expect(await readFile(path.join(userData, copy ?? ''), 'utf8')).toBe(damaged)
  await record('new')
  expect(await names()).toEqual(['new'])
  await clearLibraryStore()
  expect([(await readdir(userData)).filter((name) => name !== 'library.json.lock'), await names()]).toEqual([['library.json'], []])
})

test('what a newer version wrote stays as it is, and so do members that are unknown', async () => {
  const newer = JSON.stringify({ schemaVersion: 2, entries: { byDay: [] } })
  await writeFile(storeFile, newer)
  await expect(names()).rejects.toThrow('newer version')
  await expect(record('new')).rejects.toThrow('newer version')
  expect(await readFile(storeFile, 'utf8')).toBe(newer)

  await writeFile(storeFile, JSON.stringify({ sorting: 'name', entries: [null] }))
  await record('new')
  expect(JSON.parse(await readFile(storeFile, 'utf8'))).toMatchObject({ sorting: 'name', entries: [{ displayName: 'new' }] })
})

const listDrives = (list: () => Promise<OpticalMount[]>) => setDiscDrives({ list, readFile: async (file) => readFile(file), readHeader: parseFileHeader })

test('the list tells what can still be opened', async () => {
  await mkdir(path.join(userData, 'folder'))
  await writeFile(path.join(userData, 'file'), '')
  const cases = [
    ['folder', 'folder', undefined], ['file', 'folder', 'pathMissing'], ['gone', 'folder', 'pathMissing'],
    ['file', 'file', undefined], ['folder', 'file', 'pathMissing'], ['file', 'zip', undefined], ['gone', 'zip', 'pathMissing'],
    ['disc', 'cd', 'cdMissing'], ['folder', 'cd', undefined],
  ] as const
  const mount = (name: string, hasMedia: boolean) => ({ mountPath: path.join(userData, name), label: name, hasMedia })
  listDrives(async () => [mount('disc', false), mount('folder', true)])
  for (const [name, sourceType] of cases) await record(name, sourceType)
  const listed = await ask('library:list')
  expect(cases.map(([name, type]) => listed.find((entry) => entry.displayName === name && entry.sourceType === type)?.reason)).toEqual(
    cases.map(([, , reason]) => reason),
  )
})

function check(limitMs: number, sourcePath: string, sourceType: SourceType) {
  return availabilityWithin(limitMs, { id: '', sourceType, displayName: '', sourcePath, openedAt: '', isFavourite: false })
}

test('a source that does not answer delays nothing beyond the limit, and only what lies beside it', async () => {
  let listings = 0
  listDrives(() => {
    listings++
    return new Promise(() => {})
  })
  const dead = Array.from({ length: 5 }, (_, index) => check(50, `/lost/share/${index}`, 'cd'))
  expect(await check(10_000, userData, 'folder')).toEqual({ available: true })
  expect(await Promise.all(dead)).toEqual(dead.map(() => ({ available: false, reason: 'generic' })))
  expect(listings).toBe(1)
})

test('the sources on one drive are checked together once the first has answered', async () => {
  const answers: (() => void)[] = []
  const checks = Array.from({ length: 25 }, () => afterFirstOn('/share', () => new Promise<void>((resolve) => answers.push(resolve))))
  expect(answers).toHaveLength(1)
  answers[0]!()
  await vi.waitFor(() => expect(answers).toHaveLength(25))
  for (const answer of answers) answer()
  await Promise.all(checks)
})

test('opening from the history grants what it leads to, unless local data is being cleared', async () => {
  const zipPath = path.join(userData, 'study.zip')
  await writeFile(zipPath, await makeZip([{ name: 'IM00' }]))
  const { id } = await record('study.zip', 'zip')
  clearGrantedPaths()

  const during = await whileClearingLocalData(() => ask('library:resolveScanRoot', id))
  expect(during).toEqual({ ok: false, code: 'pathMissing' })
  const across = ask('library:resolveScanRoot', id)
  await whileClearingLocalData(async () => {})
  expect(await across).toEqual({ ok: false, code: 'pathMissing' })
  expect(await isGrantedPath(zipPath)).toBe(false)

  const resolved = await ask('library:resolveScanRoot', id)
  if (!resolved.ok) throw new Error(resolved.code)
  expect(resolved.entry.cacheDir).toBe(resolved.scanRoot)
  expect([await isGrantedPath(zipPath), await isGrantedPath(resolved.scanRoot)]).toEqual([true, true])
  expect(await runInWindow(1, () => isPathAllowedForRead(path.join(resolved.scanRoot, 'IM00')))).toBe(true)

  await rm(zipPath)
  expect(await ask('library:resolveScanRoot', id)).toEqual({ ok: false, code: 'zipExtractFailed' })
  expect(await ask('library:resolveScanRoot', 'unknown')).toEqual({ ok: false, code: 'pathMissing' })
  await clearZipCache()
})
