import { mkdir, mkdtemp, realpath, rm, symlink, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterAll, afterEach, beforeAll, expect, it } from 'vitest'
import type { Desktop, FileDialog } from '../core/desktop.ts'
import { answerRequest } from '../core/requests.ts'
import { setUserDataFolder } from '../core/user-data-folder.ts'
import { isDropGrantAllowed, type DropPolicy } from './drop-policy.ts'
import { clearLastOpenDialogPath } from './last-open-folder.ts'
import { clearGrantedPaths, isGrantedPath } from './path-grants.ts'
import { grantDroppedPaths, registerSourceRequests } from './source-requests.ts'

let root: string
let picked: string | undefined
let shown: FileDialog | undefined
const at = (...names: string[]) => path.join(root, ...names)
const ask = (channel: string, ...args: unknown[]) => answerRequest({ id: 1, send: () => {} }, 1, channel, args)

const pick: Desktop['pickFile'] = async (_owner, dialog) => {
  shown = dialog
  return picked
}

beforeAll(async () => {
  root = await realpath(await mkdtemp(path.join(tmpdir(), 'orvelle-sources-')))
  for (const folder of ['data', 'ct', 'mr']) await mkdir(at(folder))
  for (const file of ['ct/1', 'ct/2', 'mr/1', 'a.zip']) await writeFile(at(file), '')
  await symlink('/etc', at('ct/etc'), 'junction')
  setUserDataFolder(at('data'))
  registerSourceRequests({ pickFolder: pick, pickFile: pick } as Desktop, () => Promise.reject(new Error('no drives')))
})

afterEach(clearGrantedPaths)
afterAll(() => rm(root, { recursive: true, force: true }))

it('grants what an open dialog answers and starts the next one there', async () => {
  picked = undefined
  expect(await ask('dialog:openFolder')).toEqual({ canceled: true })
  expect(shown).toEqual({ title: 'Open DICOM Folder', message: expect.stringContaining('click Select Folder') })

  picked = at('ct/1')
  expect(await ask('dialog:openDicomFile')).toEqual({ canceled: false, filePath: picked })
  expect([await isGrantedPath(at('ct/1')), await isGrantedPath(at('ct/2'))]).toEqual([true, false])

  picked = at('a.zip')
  expect(await ask('dialog:openZip')).toEqual({ canceled: false, zipPath: picked })
  expect(shown).toMatchObject({ defaultPath: at('ct'), filters: [{ extensions: ['zip', 'ZIP'] }] })

  await clearLastOpenDialogPath()
  await ask('dialog:openFolder')
  expect(shown?.defaultPath).toBeUndefined()
})

it('grants drops, and the folder that dropped files share', async () => {
  expect(await ask('fs:grantDroppedPaths', [at('ct/1'), at('ct/2'), at('missing')])).toEqual([
    { path: at('ct/1'), kind: 'file' },
    { path: at('ct/2'), kind: 'file' },
  ])
  expect(await isGrantedPath(at('ct'))).toBe(true)
  expect(await ask('fs:resolveDropPath', at('ct'))).toEqual({ ok: true, path: at('ct'), kind: 'directory' })
  expect(await ask('fs:resolveDropPath', at('mr/1'))).toEqual({ ok: false })

  clearGrantedPaths()
  await grantDroppedPaths([at('ct/1')], [])
  expect([await isGrantedPath(at('ct/1')), await isGrantedPath(at('ct/2'))]).toEqual([true, false])
  await grantDroppedPaths([at('ct/1'), at('mr/1')], [])
  expect([await isGrantedPath(at('ct')), await isGrantedPath(at('mr/1'))]).toEqual([false, true])
})

it('grants the system’s folders only when nothing else is dropped with them', async () => {
  const [companion, trash] = [at('ct/._1'), at('.Trashes')]
  await writeFile(companion, '')
  await mkdir(trash)
  expect(await grantDroppedPaths([trash, companion, at('ct/1')], [])).toEqual([{ path: at('ct/1'), kind: 'file' }])
  expect(await grantDroppedPaths([trash], [])).toEqual([{ path: trash, kind: 'directory' }])
})

it.skipIf(process.platform === 'win32')('refuses a link into the system, and what holds the program’s own data', async () => {
  expect(await grantDroppedPaths([at('ct/etc'), at('ct/etc/passwd'), at('data'), root, '/'], [])).toEqual([])
  expect(await grantDroppedPaths(['/'], ['/'])).toEqual([{ path: '/', kind: 'directory' }])
})

const windows: DropPolicy = {
  platform: 'win32',
  systemRoots: ['C:\\Users\\Ann'],
  deniedTrees: ['C:\\Windows'],
  protectedTrees: ['C:\\Users\\Ann\\AppData\\Orvelle'],
  opticalMounts: ['D:\\'],
}

it.each([
  ['C:\\Users\\Ann', false],
  ['C:\\Users\\Ann\\CT', true],
  ['c:\\windows\\System32', false],
  ['C:\\Users', false],
  ['C:\\Users\\Ann\\AppData', false],
  ['C:\\', false],
  ['d:\\', true],
  ['E:\\', true],
  ['D:\\DICOM', true],
  ['\\\\pacs\\ct', true],
  ['\\\\pacs\\users$\\ann\\Desktop\\ct', true],
  ['\\\\pacs\\ct$', true],
  ['\\\\pacs\\c$\\ct', false],
  ['\\\\pacs\\D$', false],
  ['//pacs/Admin$/ct', false],
  ['\\\\pacs\\IPC$', false],
  ['\\\\?\\C:\\CT', false],
  ['\\\\.\\PhysicalDrive0', false],
  ['C:\\CT\\..\\Windows', false],
  ['CT', false],
  ['C:\\CT\0', false],
])('on Windows, %j may be dropped: %s', (file, allowed) => {
  expect(isDropGrantAllowed(file, windows)).toBe(allowed)
})
