import { randomBytes } from 'node:crypto'
import { access, mkdir, mkdtemp, open, readdir, readFile, rm, stat, truncate, utimes, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { buffer } from 'node:stream/consumers'
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { ZipFile } from 'yazl'
import type { ZipExtractionResult } from '#shared/studies/library-records.ts'
import type { ScanProgress } from '#shared/studies/scan-records.ts'
import { makeZip, type ZipContent } from '../../tests/stores/make-zip.ts'
import { grantPath } from '../access/path-grants.ts'
import { clearAllowedReadRoots, isPathAllowedForRead, setAllowedReadRoots } from '../access/read-allowlist.ts'
import { whileClearingLocalData } from '../core/local-data-guard.ts'
import { answerRequest, type Page } from '../core/requests.ts'
import { setUserDataFolder } from '../core/user-data-folder.ts'
import { runInWindow } from '../core/window-scope.ts'
import { cancelActiveScan, startScanSession } from '../scan/window-scan.ts'
import { clearZipCache, sweepExpiredZipCaches } from '../stores/zip-cache.ts'
import { resolveSafeZipEntryPath } from '../stores/zip-plan.ts'
import { clearLibraryStore, listLibraryEntries, removeForgottenCopies, removeLibraryEntry } from './library-store.ts'
import { registerZipRequests } from './zip-requests.ts'

const disk = vi.hoisted(() => ({ isFull: false, isScannedUntil: 0 }))
vi.mock('node:fs/promises', async (importOriginal) => {
  const original = await importOriginal<typeof import('node:fs/promises')>()
  const rename = async (from: string, to: string) => {
    if (Date.now() < disk.isScannedUntil) throw Object.assign(new Error('EPERM: operation not permitted, rename'), { code: 'EPERM' })
    return original.rename(from, to)
  }
  return { ...original, rename, statfs: async (folder: string) => ({ ...(await original.statfs(folder)), ...(disk.isFull && { bavail: 1 }) }) }
})

let userData: string
let zipPath: string
let progress: ScanProgress[]

const page: Page = { id: 1, send: (_channel, payload) => void progress.push(payload as ScanProgress) }
const cache = () => path.join(userData, 'cache', 'zip')

const openZip = (windowId = 1) => answerRequest(page, windowId, 'zip:extractForOpen', [zipPath]) as Promise<ZipExtractionResult>

async function openedZip(windowId = 1) {
  const result = await openZip(windowId)
  if (!result.ok) throw new Error(result.code)
  return result
}

async function writeZip(...entries: ZipContent[]): Promise<void> {
  await writeFile(zipPath, await makeZip(entries))
}

async function filesBelow(folder: string): Promise<string[]> {
  const items = await readdir(folder, { recursive: true, withFileTypes: true })
  return items.filter((item) => item.isFile()).map((item) => path.relative(folder, path.join(item.parentPath, item.name))).toSorted()
}

beforeAll(registerZipRequests)

beforeEach(async () => {
  progress = []
  vi.spyOn(console, 'error').mockReturnValue()
  userData = await mkdtemp(path.join(tmpdir(), 'orvelle-zip-'))
  setUserDataFolder(userData)
  zipPath = path.join(userData, 'study.zip')
  await grantPath(zipPath)
})

afterEach(async () => {
  clearAllowedReadRoots()
  await clearZipCache()
  await rm(userData, { recursive: true, force: true, maxRetries: 3 })
})

test('every file arrives under its own name, whatever the archiver made of the names', async () => {
  await writeZip(
    { name: 'folder/./IM1', content: Buffer.from('one'), forceZip64Format: true },
    { name: 'folder\\IM2', content: Buffer.from('two') },
    { name: Buffer.from('Görüntü').toString('latin1') },
    { name: 'K\x81hn' },
    { name: 'same.dcm', content: Buffer.from('first') },
    { name: 'same.dcm', content: Buffer.from('second') },
    { name: 'link.dcm', content: Buffer.from('/etc/passwd'), mode: 0o120777 },
    { name: 'empty/' },
    { name: '__MACOSX/folder/._IM1' },
    { name: 'folder/._IM2' },
    { name: '$RECYCLE.BIN\\S-1\\deleted.dcm' },
  )
  const { scanRoot, entry } = await openedZip()
  expect(await filesBelow(scanRoot)).toEqual(['Görüntü', 'Kühn', 'folder/IM1', 'folder/IM2', 'same (2).dcm', 'same.dcm'].toSorted())
  expect(await readFile(path.join(scanRoot, 'same (2).dcm'), 'utf8')).toBe('second')
  expect(entry).toMatchObject({ sourceType: 'zip', sourcePath: zipPath, cacheDir: scanRoot, zipMtimeMs: (await stat(zipPath)).mtimeMs })
  expect(await runInWindow(1, () => isPathAllowedForRead(path.join(scanRoot, 'same.dcm')))).toBe(true)
})

test('names that Windows takes for something else stay files of the folder', () => {
  const resolved = ['T1: axial/IM?1', 'nul.dcm', 'brain. /IM1'].map((name) => resolveSafeZipEntryPath('root', name, 'win32'))
  expect(resolved).toEqual(['T1_ axial/IM_1', '_nul.dcm', 'brain_/IM1'].map((name) => path.join('root', name)))
})

const good = { name: 'good.dcm', content: randomBytes(1000) }

test('names that no file can have, or that are taken, cost no image; nor does a program in front', async () => {
  const long = `${'Ü'.repeat(200).replaceAll('Ü', 'Ã\x9c')}.dcm`
  const contents = ['one', 'two', 'file', 'inside', 'again'].map((text) => Buffer.from(text))
  const entries = [long, `${'x'.repeat(300)}/${long}`, 'both', 'both/IM1', 'both'].map((name, index) => ({ name, content: contents[index] }))
  for (const forceZip64Format of [false, true]) {
    const archive = await makeZip(entries.map((entry) => ({ ...entry, forceZip64Format })))
    await writeFile(zipPath, Buffer.concat([randomBytes(5000), archive]))
    await utimes(zipPath, Number(forceZip64Format), 1)
    const { scanRoot, lost } = await openedZip()
    const files = await filesBelow(scanRoot)
    expect([lost, files.filter((name) => name.startsWith('both'))]).toEqual([undefined, ['both (2)', 'both (3)', 'both/IM1']])
    const found = await Promise.all(files.map((name) => readFile(path.join(scanRoot, name), 'utf8')))
    expect(found.toSorted()).toEqual(contents.map(String).toSorted())
    expect(files.every((name) => name.startsWith('both') || name.endsWith('Ü.dcm'))).toBe(true)
  }
})

test('bytes behind an archive, and numbers that were too small for it, cost no image', async () => {
  const archive = await makeZip(['first', 'second'].map((name) => ({ name, content: Buffer.from(name), compress: false })))
  await writeFile(zipPath, Buffer.concat([archive, Buffer.alloc(3000)]))
  expect(await filesBelow((await openedZip()).scanRoot)).toEqual(['first', 'second'])

  // The second file begins 4 GiB after the first. Its offset and that of the directory do not fit into their fields.
  const second = archive.indexOf('second') - 30
  const directory = archive.indexOf('PK\x01\x02')
  archive.writeUInt32LE(0, archive.indexOf('PK\x01\x02', directory + 1) + 42)
  archive.writeUInt32LE(directory - second, archive.indexOf('PK\x05\x06') + 16)
  const file = await open(zipPath, 'w')
  await file.write(archive, 0, second, 0)
  await file.write(archive, second, archive.length - second, 2 ** 32)
  await file.close()
  const { scanRoot } = await openedZip()
  expect(await Promise.all(['first', 'second'].map((name) => readFile(path.join(scanRoot, name), 'utf8')))).toEqual(['first', 'second'])
})

test('what is damaged is named each time, and the rest is there', async () => {
  const archive = await makeZip([good, ...['small', 'large', 'sized'].map((name) => ({ name, content: randomBytes(name === 'large' ? 200_000 : 100), compress: false }))])
  for (const [at, value] of [[archive.indexOf('small') + 10, 1], [archive.indexOf('large') + 10, 1]] as const) archive[at]! ^= value
  archive.writeUInt32LE(99, archive.lastIndexOf('sized') - 22)
  await writeFile(zipPath, archive)
  for (let opens = 0; opens < 2; opens++) {
    const { scanRoot, lost } = await openedZip()
    expect([await filesBelow(scanRoot), lost]).toEqual([[good.name], { count: 3, names: ['small', 'sized', 'large'] }])
  }
})

test('an archive full of names that become one is no trap', async () => {
  const zip = new ZipFile()
  const names = Array.from({ length: 5000 }, (_, index) => `${'x'.repeat(251)}${index + 1000}`)
  for (const name of [...names, ...names]) zip.addBuffer(Buffer.alloc(0), name, { compress: false })
  zip.end()
  await writeFile(zipPath, zip.outputStream)
  const { scanRoot } = await openedZip()
  expect(await readdir(scanRoot)).toHaveLength(10_000)
})

test.each<[string, string, () => Promise<Buffer>]>([
  ...['../evil', 'a/../../evil', 'a\\..\\..\\evil', '/tmp/evil', 'C:evil', 'C:\\evil', 'e\0vil'].map(
    (name): [string, string, () => Promise<Buffer>] => [`the name ${JSON.stringify(name)}`, 'zipExtractFailed', () => makeZip([good, { name }])],
  ),
  [
    'more than eight gigabytes', 'zipTooLarge', async () => {
      const archive = await makeZip([1, 2, 3].map((number) => ({ name: `${number}`, content: Buffer.alloc(5000) })))
      for (let at = 0; (at = archive.indexOf(Buffer.from([0x88, 0x13, 0, 0]), at)) >= 0; at++) archive.writeUInt32LE(2 ** 32 - 2, at)
      return archive
    },
  ],
  ['a thousand folders in each other', 'zipTooLarge', () => makeZip([good, { name: 'a/'.repeat(1000) }])],
  [
    'folders whose paths would fill the memory', 'zipTooLarge', () => {
      const zip = new ZipFile()
      for (let count = 0; count < 700; count++) zip.addEmptyDirectory(`${count}/${`${'x'.repeat(39)}/`.repeat(95)}`)
      zip.end()
      return buffer(zip.outputStream)
    },
  ],
  [
    'a length that is not the true one', 'zipExtractFailed', async () => {
      const archive = await makeZip([{ name: 'long.dcm', content: Buffer.alloc(5000) }])
      for (let at = 0; (at = archive.indexOf(Buffer.from([0x88, 0x13, 0, 0]), at)) >= 0; at++) archive.writeUInt32LE(100, at)
      return archive
    },
  ],
  [
    'a changed byte', 'zipExtractFailed', async () => {
      const archive = await makeZip([{ ...good, compress: false }])
      archive[archive.indexOf(good.content)]! ^= 1
      return archive
    },
  ],
  ['half an archive', 'zipExtractFailed', async () => (await makeZip([good])).subarray(0, 500)],
])('refuses %s and leaves nothing but its place in the history', async (_what, code, make) => {
  await writeFile(zipPath, await make())
  expect(await openZip()).toEqual({ ok: false, code })
  expect(await filesBelow(userData)).toEqual(['library.json', 'study.zip'])
  expect((await listLibraryEntries()).map(({ sourcePath }) => sourcePath)).toEqual([zipPath])
})

test('an archive opens however well it is packed', async () => {
  await writeZip({ name: 'zeros', content: Buffer.alloc(110 * 1024 * 1024) })
  expect((await stat(path.join((await openedZip()).scanRoot, 'zeros'))).size).toBe(110 * 1024 * 1024)
})

test('an archive is extracted again only when it has changed, and never below a window that reads it', async () => {
  await writeZip(good)
  await utimes(zipPath, 1, 1)
  const first = await openedZip()
  const { ino } = await stat(path.join(first.scanRoot, good.name))
  const [again, elsewhere] = await Promise.all([openedZip(), openedZip(2)])
  expect([again.scanRoot, elsewhere.scanRoot]).toEqual([first.scanRoot, first.scanRoot])
  expect((await stat(path.join(first.scanRoot, good.name))).ino).toBe(ino)

  // Another archive of the same size can bear the same time, as the original does that a program has copied.
  const { size } = await stat(zipPath)
  await writeZip({ name: 'next.dcm', content: randomBytes(1000) })
  await utimes(zipPath, 1, 1)
  expect((await stat(zipPath)).size).toBe(size)
  const changed = await openedZip()
  expect(changed.scanRoot).not.toBe(first.scanRoot)
  expect([await filesBelow(first.scanRoot), await filesBelow(changed.scanRoot)]).toEqual([[good.name], ['next.dcm']])
})

test.each([['before', 1], ['after, as its clock was set back,', 4e9]])('an extraction from %s the computer’s start, which a power cut may have damaged, is made anew', async (_, seconds) => {
  await writeZip(good)
  const { scanRoot } = await openedZip()
  await writeFile(path.join(scanRoot, good.name), '')
  await utimes(`${scanRoot}.settling`, seconds, seconds)
  const anew = await openedZip()
  expect(await readFile(path.join(anew.scanRoot, good.name))).toEqual(good.content)
})

test('an archive opens although a virus scanner holds its new files for a second', async () => {
  await writeZip({ name: 'IM1', content: Buffer.from('one') })
  disk.isScannedUntil = Date.now() + 1000
  expect(await filesBelow((await openedZip()).scanRoot)).toEqual(['IM1'])
})

test('requests at the same time share one extraction', async () => {
  await writeZip(good)
  const inodes = await Promise.all([1, 1, 2].map(async (windowId) => (await stat((await openedZip(windowId)).scanRoot)).ino))
  expect(new Set(inodes).size).toBe(1)
  expect(await readdir(cache(), { withFileTypes: true }).then((items) => items.filter((item) => item.isDirectory()))).toHaveLength(1)
})

test('a cancelled extraction ends at once and leaves nothing; the next one is complete', async () => {
  const names = Array.from({ length: 26 }, (_, index) => `file ${index}`)
  await writeZip(...names.map((name) => ({ name, content: Buffer.alloc(300_000, name), compress: false })))
  const other = path.join(userData, 'other')
  const cancelled = openZip()
  while (!(await readdir(cache()).catch(() => [])).length) await new Promise(setImmediate)
  runInWindow(1, () => {
    cancelActiveScan()
    setAllowedReadRoots([other])
  })
  expect(await cancelled).toEqual({ ok: false, code: 'zipExtractFailed' })
  expect(await runInWindow(1, () => isPathAllowedForRead(path.join(other, 'IM1')))).toBe(true)

  const { scanRoot } = await openedZip()
  expect(await filesBelow(scanRoot)).toEqual(names.toSorted())
})

test('an archive that is cancelled while its drive still wakes up takes nothing from the folder that is opened next', async () => {
  await writeZip(good)
  const folder = path.join(userData, 'folder')
  const cancelled = openZip()
  const scan = runInWindow(1, () => {
    setAllowedReadRoots([folder])
    return startScanSession()
  })
  await cancelled
  expect([scan.aborted, await runInWindow(1, () => isPathAllowedForRead(path.join(folder, 'IM1')))]).toEqual([false, true])
})

test('nothing of an archive stays when local data is cleared while it is being opened', async () => {
  await writeZip(good)
  for (let ticks = 0; ticks < 40; ticks++) {
    const opening = openZip()
    for (let tick = 0; tick < ticks; tick++) await new Promise(setImmediate)
    await whileClearingLocalData(() => {
      runInWindow(1, cancelActiveScan)
      return Promise.all([clearLibraryStore(), clearZipCache()])
    })
    await opening
    expect([await listLibraryEntries(), await readdir(cache()).catch(() => [])], `after ${ticks} ticks`).toEqual([[], []])
  }
})

/** The higher its number, the more recently the extraction has been used. */
async function makeExtraction(number: number): Promise<string> {
  const folder = path.join(cache(), `old ${number}`)
  await mkdir(folder, { recursive: true })
  await writeFile(path.join(folder, 'IM1'), '')
  const used = new Date(Date.now() - (100 - number) * 60_000)
  await utimes(folder, used, used)
  return folder
}

const remaining = (folders: readonly string[]) =>
  Promise.all(folders.map((folder) => access(folder).then(() => true, () => false))).then((found) => folders.filter((_, index) => found[index]))

test('the least recently used extractions make room, but none that a window reads', async () => {
  await writeZip(good)
  const old = await Promise.all(Array.from({ length: 10 }, (_, number) => makeExtraction(number)))
  runInWindow(2, () => setAllowedReadRoots([old[0]!]))
  await truncate(path.join(old[3]!, 'IM1'), 8 * 1024 ** 3)
  const { scanRoot } = await openedZip()
  expect(await remaining(old)).toEqual([old[0], ...old.slice(4)])

  const others = await Promise.all([10, 11, 12].map(makeExtraction))
  const open = [old[0]!, ...old.slice(4), ...others]
  runInWindow(2, () => setAllowedReadRoots(open))
  await writeZip({ ...good, name: 'changed' })
  await utimes(zipPath, 1, 1)
  await openedZip()
  expect(await remaining([...open, scanRoot])).toEqual([...open, scanRoot])
})

test('a dozen archives can be opened together', async () => {
  const archive = await makeZip([good])
  const roots: string[] = []
  for (let count = 0; count < 12; count++) {
    zipPath = path.join(userData, `${count}.zip`)
    await writeFile(zipPath, archive)
    await grantPath(zipPath)
    roots.push((await openedZip()).scanRoot)
  }
  expect(await remaining(roots)).toEqual(roots)
  expect(await runInWindow(1, () => Promise.all(roots.map((root) => isPathAllowedForRead(path.join(root, good.name)))))).toEqual(roots.map(() => true))
})

test('an archive that a full disk has refused opens once there is room', async () => {
  await writeZip(good)
  disk.isFull = true
  expect(await openZip()).toEqual({ ok: false, code: 'zipExtractFailed' })
  disk.isFull = false
  await openedZip()
})

test('a copy goes with its entry of the history, or once no window has it open', async () => {
  await writeZip({ name: 'image' })
  const { scanRoot, entry } = await openedZip()
  const later = Date.now() + 3_600_000
  const isThere = async () => {
    await removeForgottenCopies(later)
    return access(scanRoot).then(() => true, () => false)
  }
  clearAllowedReadRoots()
  expect(await isThere()).toBe(true)
  await removeLibraryEntry(entry.id)
  runInWindow(1, () => setAllowedReadRoots([scanRoot]))
  expect(await isThere()).toBe(true)
  clearAllowedReadRoots()
  expect(await isThere()).toBe(false)
})

test('a copy that was in use when its entry went follows soon, though nobody does anything more', async () => {
  await writeZip({ name: 'image' })
  const { scanRoot, entry } = await openedZip()
  await removeLibraryEntry(entry.id)
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  await removeForgottenCopies()
  clearAllowedReadRoots()
  await utimes(scanRoot, 1, 1)
  expect(await remaining([scanRoot])).toEqual([scanRoot])
  vi.advanceTimersByTime(60_000)
  vi.useRealTimers()
  await vi.waitFor(async () => expect(await remaining([scanRoot])).toEqual([]), 20_000)
})

test('what was not used for a month is swept', async () => {
  const [older, newer] = [await makeExtraction(0), await makeExtraction(90)]
  const month = 30 * 24 * 60 * 60_000
  expect(await sweepExpiredZipCaches(Date.now() + month - 50 * 60_000)).toBe(1)
  expect(await remaining([older, newer])).toEqual([newer])
})
