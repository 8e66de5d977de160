import { randomUUID } from 'node:crypto'
import { mkdir, mkdtemp, readdir, readFile, rename, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { buffer } from 'node:stream/consumers'
import { afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { fromBufferPromise } from 'yauzl'
import type { Desktop, FileDialog } from '../core/desktop.ts'
import { answerRequest, type Page } from '../core/requests.ts'
import { setUserDataFolder } from '../core/user-data-folder.ts'
import { dropWindowState } from '../core/window-scope.ts'
import { removeSessionFoldersNow, sessionLimits } from './export-sessions.ts'
import { registerExportRequests } from './export-requests.ts'
import { failureText } from './failure-text.ts'
import { replaceFile } from './replace-file.ts'
import { sweepExportFolders } from './sweep-sessions.ts'

const page: Page = { id: 1, send: () => {} }
const ask = (channel: string, ...args: unknown[]) => answerRequest(page, 1, channel, args)
const begin = () => ask('export:beginSession') as Promise<string>
const frame = (sessionId: string, fileName: string, text: string) => ask('export:writeFrame', { sessionId, fileName, data: Buffer.from(text) })
const chunk = (sessionId: string, position: number, data: Uint8Array) => ask('export:videoChunk', { sessionId, position, data })
const png = [{ name: 'PNG', extensions: ['png'] }]
const savePng = (more = {}) => ask('export:saveFile', { data: Buffer.from('new'), defaultName: 'a.png', filters: png, ...more })

let root: string
let target: string
let asked: FileDialog[]
/** What the user does with the save dialog. */
let user: () => string | undefined | Promise<string | undefined>
/** What he is told of a failure, and whether he then chooses another place. */
let told: string[]
let choosesAgain: boolean

const pickSaveFile: Desktop['pickSaveFile'] = async (_owner, dialog) => {
  asked.push(dialog)
  return user()
}
const showMessage: Desktop['showMessage'] = async (_owner, { message }) => {
  told.push(message)
  return choosesAgain ? 0 : 1
}
beforeAll(() => registerExportRequests({ pickSaveFile, showMessage } as Desktop))

beforeEach(async () => {
  root = await mkdtemp(path.join(tmpdir(), 'orvelle-test-export-'))
  // Sessions have their folders in the system's temporary folder.
  vi.stubEnv('TMPDIR', path.join(root, 'temp'))
  setUserDataFolder(path.join(root, 'data'))
  target = path.join(root, 'target')
  await mkdir(target)
  await mkdir(path.join(root, 'temp'))
  asked = []
  told = []
  choosesAgain = true
  user = () => path.join(target, 'a.png')
  vi.spyOn(console, 'error').mockReturnValue()
})

afterEach(async () => {
  vi.useRealTimers()
  vi.unstubAllEnvs()
  await rm(root, { recursive: true, force: true })
})

const leftInTemp = () => readdir(path.join(root, 'temp'))

it('saves a file where the user says, and beside what is open there already', async () => {
  expect(await savePng()).toEqual({ ok: true, filePath: path.join(target, 'a.png') })
  expect(await readFile(path.join(target, 'a.png'), 'utf8')).toBe('new')
  user = () => undefined
  expect(await savePng()).toEqual({ ok: false, canceled: true })
  expect(asked.map(({ defaultPath }) => defaultPath)).toEqual(['a.png', path.join(target, 'a.png')])
})

it('saves nothing once the page has cancelled, wherever the user then says', async () => {
  user = async () => {
    await ask('export:cancelSession', 'its own')
    return path.join(target, 'a.png')
  }
  expect(await savePng({ sessionId: 'its own' })).toEqual({ ok: false, canceled: true })
  expect(await readdir(target)).toEqual([])
})

it('leaves a file as it was when the new one is cancelled on its way', async () => {
  const file = path.join(target, 'a.png')
  await writeFile(file, 'old')
  const end = new AbortController()
  const write = (temporary: string) => writeFile(temporary, 'new').then(() => end.abort())
  await expect(replaceFile(file, write, end.signal)).rejects.toThrow('aborted')
  expect([await readdir(target), await readFile(file, 'utf8')]).toEqual([['a.png'], 'old'])
})

/** Saves a file and packs a series in a program that is killed while it does so. A new copy of the modules knows nothing of it. */
async function exportAndBeKilled(owner: number): Promise<void> {
  vi.resetModules()
  const ownId = vi.spyOn(process, 'pid', 'get').mockReturnValue(owner)
  const [killed, sessions, { setUserDataFolder }] = await Promise.all([
    import('./replace-file.ts'), import('./export-sessions.ts'), import('../core/user-data-folder.ts'),
  ])
  setUserDataFolder(path.join(root, 'data'))
  await sessions.writeExportFrame(await sessions.beginExportSession(), 'slice_0001.png', Buffer.from('a picture'))
  ownId.mockRestore()
  await new Promise<void>((resolve) => {
    void killed.replaceFile(path.join(target, 'series.zip'), async (temporary) => {
      await writeFile(temporary, 'half a picture')
      resolve()
      await new Promise(() => {})
    })
  })
}

it.each([
  ['the next start', () => sweepExportFolders()],
  ['the next export', () => savePng()],
  ['a clearing of local data', () => sweepExportFolders(true)],
])('removes with %s what a killed program has left, also when its number belongs to another program now, and nothing else', async (_, clean) => {
  const foreign = [`.orvelle-${randomUUID()}.part`, '.orvelle-notes.part', 'film.part']
  for (const name of foreign) await writeFile(path.join(target, name), 'of somebody else')
  await exportAndBeKilled(process.ppid)
  expect([(await readdir(target)).length, (await leftInTemp()).length]).toEqual([4, 1])
  await clean()
  await vi.waitFor(async () => expect(await readdir(path.join(root, 'data/unfinished-exports'))).toEqual([]), 20_000)
  expect((await readdir(target)).filter((name) => name !== 'a.png').toSorted()).toEqual(foreign.toSorted())
  expect(await leftInTemp()).toEqual([])
})

it('removes what was left on a drive once that is back', async () => {
  await exportAndBeKilled(process.ppid)
  await rename(target, `${target}-away`)
  await sweepExportFolders()
  await rename(`${target}-away`, target)
  await sweepExportFolders()
  expect(await readdir(target)).toEqual([])
})

it('gives a name that was typed without its ending one, and asks again before that replaces a file', async () => {
  const names = ['b', 'a.b', 'a', 'c.PNG']
  await writeFile(path.join(target, 'a.png'), 'old')
  user = () => path.join(target, names.shift()!)
  for (let file = 0; file < 3; file++) await savePng()
  expect((await readdir(target)).toSorted()).toEqual(['a.b.png', 'a.png', 'b.png', 'c.PNG'])
  expect(await readFile(path.join(target, 'a.png'), 'utf8')).toBe('old')
})

it.each([
  ['a folder in the way', (file: string) => mkdir(file), /could not be saved there/],
  ['a folder that is gone', () => rm(target, { recursive: true }), /no longer there/],
])('tells of %s in words', async (_, spoil, words) => {
  user = async () => {
    await spoil(path.join(target, 'a.png'))
    return path.join(target, 'a.png')
  }
  expect(await savePng()).toEqual({ ok: false, error: expect.stringMatching(words) })
})

it('calls no folder gone that the system protects', async () => {
  const error = Object.assign(new Error('no such file'), { code: 'ENOENT', path: path.join(target, 'a.part') })
  expect(await failureText(error)).toMatch(/could not be saved there/)
})

it('packs the pictures in their order and leaves nothing behind', async () => {
  const id = await begin()
  await frame(id, 'slice_0002.png', 'two')
  await frame(id, '../../slice_0001.png', 'one')
  user = () => path.join(target, 'series.zip')
  expect(await ask('export:finalizeZip', { sessionId: id, defaultName: 'CT' })).toEqual({ ok: true })
  expect(asked[0]).toMatchObject({ defaultPath: expect.stringMatching(/CT\.zip$/), filters: [{ extensions: ['zip'] }] })

  const zip = await fromBufferPromise(await readFile(path.join(target, 'series.zip')))
  const content: string[] = []
  for await (const entry of zip.eachEntry()) {
    content.push(`${entry.fileName} ${(await buffer(await zip.openReadStreamPromise(entry))).toString()}`)
  }
  expect(content).toEqual(['slice_0001.png one', 'slice_0002.png two'])
  expect([await leftInTemp(), await readdir(target)]).toEqual([[], ['series.zip']])
  expect(await ask('export:finalizeZip', { sessionId: id, defaultName: 'CT' })).toEqual({ ok: false, error: 'Export session not found' })
  await expect(frame(id, 'x', 'x')).rejects.toThrow('Export session not found')
})

it('says why a series cannot be packed whose pictures have vanished', async () => {
  const id = await begin()
  await frame(id, 'slice_0001.png', 'one')
  await rm(path.join(root, 'temp'), { recursive: true })
  expect(await ask('export:finalizeZip', { sessionId: id, defaultName: 'CT' })).toMatchObject({ ok: false, error: expect.stringContaining('temporary files') })
  expect(asked).toEqual([])
})

const box = (type: string, bytes: number, declared = bytes) => {
  const data = Buffer.alloc(bytes, 7)
  data.writeUInt32BE(declared)
  data.write(type, 4)
  return data
}

it.each([
  ['whole', [box('ftyp', 16), box('mdat', 20), box('moov', 12)], true],
  ['with an open end', [box('moov', 12), box('mdat', 20, 0)], true],
  ['without a film', [box('moov', 12), box('mdat', 8)], false],
  ['without its description', [box('mdat', 20)], false],
  ['cut short', [box('moov', 12), box('mdat', 20, 21)], false],
])('takes a video that is %s for what it is', async (_, boxes, isWhole) => {
  const id = await begin()
  const film = Buffer.concat(boxes)
  // A program that writes videos knows their beginning last.
  await chunk(id, 8, film.subarray(8))
  await chunk(id, 0, film.subarray(0, 8))
  user = () => path.join(target, 'film.mp4')
  const reply = await ask('export:finalizeVideo', id, { defaultName: 'film.mp4', filters: [] })
  expect(reply).toEqual(isWhole ? { ok: true, filePath: path.join(target, 'film.mp4') } : { ok: false, error: 'Video recording failed' })
  if (isWhole) expect((await readFile(path.join(target, 'film.mp4'))).equals(film)).toBe(true)
  await ask('export:cancelSession', id)
  expect(await leftInTemp()).toEqual([])
})

it.each(['finalizeZip', 'finalizeVideo'] as const)('%s loses nothing in a place that cannot be written: the user chooses another one, or gives up', async (channel) => {
  const blocked = path.join(target, 'blocked.zip')
  await mkdir(blocked)
  const finish = async () => {
    const places = [blocked, blocked, path.join(target, 'good.zip')]
    user = () => places.shift()
    const id = await begin()
    if (channel === 'finalizeZip') await frame(id, 'slice_0001.png', 'one')
    else await chunk(id, 0, Buffer.from('film'))
    const defaultName = 'series.webm'
    const reply = await (channel === 'finalizeZip' ? ask('export:finalizeZip', { sessionId: id, defaultName }) : ask('export:finalizeVideo', id, { defaultName, filters: [] }))
    await ask('export:cancelSession', id)
    return reply
  }
  expect(await finish()).toMatchObject({ ok: true })
  expect(told).toEqual([1, 2].map(() => expect.stringMatching(/could not be saved there/)))
  expect((await readdir(target)).toSorted()).toEqual(['blocked.zip', 'good.zip'])
  choosesAgain = false
  expect([await finish(), told.length, await leftInTemp()]).toEqual([{ ok: false, canceled: true }, 3, []])
})

it('saves nothing of an export that is cancelled while its save dialog is open', async () => {
  const id = await begin()
  await frame(id, 'a', 'a')
  user = async () => {
    await ask('export:cancelSession', id)
    return path.join(target, 'series.zip')
  }
  expect(await ask('export:finalizeZip', { sessionId: id, defaultName: 'CT' })).toEqual({ ok: false, canceled: true })
  expect([await leftInTemp(), await readdir(target)]).toEqual([[], []])
})

it('ends what lies idle for half an hour, but nothing that the user still has a dialog open for', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  const [idle, open] = [await begin(), await begin()]
  await chunk(open, 0, Buffer.from('film'))
  user = async () => {
    vi.setSystemTime(Date.now() + 30 * 60_000)
    await begin()
    return path.join(target, 'film.webm')
  }
  expect(await ask('export:finalizeVideo', open, { defaultName: 'film.webm', filters: [] })).toMatchObject({ ok: true })
  await expect(frame(idle, 'a', 'a')).rejects.toThrow('Export session not found')
  removeSessionFoldersNow()
  expect(await leftInTemp()).toEqual([])
})

it('ends what a window has left when it closed, once the user has answered the dialog that was still open', async () => {
  const [left, open] = await Promise.all([2, 2].map((windowId) => answerRequest(page, windowId, 'export:beginSession', []) as Promise<string>))
  await chunk(open!, 0, Buffer.from('film'))
  user = async () => {
    dropWindowState(2)
    await expect(frame(left!, 'a', 'a')).rejects.toThrow('Export session not found')
    return path.join(target, 'film.webm')
  }
  expect(await ask('export:finalizeVideo', open, { defaultName: 'film.webm', filters: [] })).toMatchObject({ ok: true })
  await vi.waitFor(async () => expect(await leftInTemp()).toEqual([]), 20_000)
})

it('makes the temporary folder again that the system has deleted, and tells in words when its files cannot be written', async () => {
  await rm(path.join(root, 'temp'), { recursive: true })
  await frame(await begin(), 'a', 'a')
  await rm(path.join(root, 'temp'), { recursive: true })
  await writeFile(path.join(root, 'temp'), 'in the way')
  await expect(begin()).rejects.toThrow(/temporary files/)
})

it('sweeps away what dead programs have left, and with a clearing of local data all that is its own, but nothing of the user’s', async () => {
  const own = await begin()
  const folderOf = (owner: number) => `orvelle-export-p${owner}-${randomUUID()}-Ab3xYz`
  const alive = folderOf(process.ppid)
  for (const name of [folderOf(process.pid), folderOf(4194305), alive]) await mkdir(path.join(root, 'temp', name))
  // The user's own names may begin like those of the program, and a file may even have such a name as a whole.
  const files = ['orvelle-export-list.txt', 'orvelle-export-p12-knee.zip', folderOf(4194305), 'orvelle-export-2024/knee.png', `${folderOf(4194305)} (copy)/knee.png`, `my ${folderOf(4194305)}/knee.png`]
  for (const name of files) {
    await mkdir(path.dirname(path.join(root, 'temp', name)), { recursive: true })
    await writeFile(path.join(root, 'temp', name), 'mine')
  }
  const users = files.map((name) => name.split('/')[0]!)
  const ownFolder = (await leftInTemp()).find((name) => name.includes(own))!
  await sweepExportFolders()
  expect((await leftInTemp()).toSorted()).toEqual([...users, alive, ownFolder].toSorted())
  await frame(own, 'a', 'a')
  await sweepExportFolders(true)
  expect((await leftInTemp()).toSorted()).toEqual([...users, alive].toSorted())
  for (const name of files) expect(await readFile(path.join(root, 'temp', name), 'utf8')).toBe('mine')
})

it('lets an export begin while another is being swept away', async () => {
  const sweeps = Array.from({ length: 20 }, () => sweepExportFolders())
  const ids = await Promise.all(Array.from({ length: 20 }, begin))
  await Promise.all(sweeps)
  for (const id of ids) await frame(id, 'a', 'a')
})

it('keeps a session within its limits', async () => {
  const id = await begin()
  const { bytes } = sessionLimits
  sessionLimits.bytes = 5
  await frame(id, 'a', '123')
  await expect(frame(id, 'b', '123')).rejects.toThrow('Export session too large')
  await expect(chunk(id, 0, Buffer.from('123'))).rejects.toThrow('Invalid video session')
  sessionLimits.bytes = bytes
})

it.each([
  ['export:saveFile', { data: Buffer.from('a'), defaultName: 'a', filters: [{ name: 'PNG', extensions: ['p.g'] }] }],
  ['export:saveFile', { data: Buffer.from('a'), defaultName: 'a', filters: [{ name: 'PNG', extensions: [] }] }],
  ['export:saveFile', { data: 'a', defaultName: 'a', filters: [] }],
  ['export:saveFile', { data: Buffer.alloc(0), defaultName: 'a', filters: [] }],
  ['export:writeFrame', { sessionId: 'a', fileName: '', data: Buffer.from('a') }],
  ['export:videoChunk', { sessionId: 'a', position: -1, data: Buffer.from('a') }],
  ['export:videoChunk', { sessionId: 'a', position: 2 ** 40, data: Buffer.from('a') }],
  ['export:cancelSession', 7],
])('refuses %s with %j', async (channel, request) => {
  await expect(ask(channel, request)).rejects.toThrow('INVALID_REQUEST')
  expect(asked).toEqual([])
})
