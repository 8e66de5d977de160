import { mkdtemp, rename, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import type { ScanPartial } from '#shared/studies/scan-records.ts'
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { makeDicom } from '../../tests/dicom/make-dicom.ts'
import { makeDicomdir } from '../../tests/dicom/make-dicomdir.ts'
import { writeFiles } from '../../tests/dicom/write-files.ts'
import { clearGrantedPaths, grantPath } from '../access/path-grants.ts'
import { isPathAllowedForRead } from '../access/read-allowlist.ts'
import { answerRequest } from '../core/requests.ts'
import { runInWindow } from '../core/window-scope.ts'
import { registerScanRequests } from './scan-requests.ts'

let folder: string
const partials: ScanPartial[] = []
const page = {
  id: 7,
  send: (channel: string, payload: unknown) => void (channel === 'dicom:scanPartial' && partials.push(payload as ScanPartial)),
}
const ask = (channel: string, ...args: unknown[]) => answerRequest(page, 7, channel, args)

beforeAll(registerScanRequests)
beforeEach(async () => {
  folder = await mkdtemp(path.join(tmpdir(), 'requests-'))
  await writeFiles(folder, { 'a/1': makeDicom(), 'b/2': makeDicom({ InstanceNumber: 2 }) })
  partials.length = 0
})
afterEach(async () => {
  await ask('dicom:cancelScan')
  clearGrantedPaths()
  await rm(folder, { recursive: true })
})

test('a granted folder is scanned, and only that folder can be read afterwards', async () => {
  await grantPath(folder)
  await expect(ask('dicom:scanFolder', path.join(folder, 'a'))).resolves.toMatchObject({ dicomFiles: 1 })
  expect(partials.at(-1)).toMatchObject({ phase: 'complete', folderPath: path.join(folder, 'a') })
  const mayRead = (name: string) => runInWindow(7, () => isPathAllowedForRead(path.join(folder, name)))
  expect([await mayRead('a/1'), await mayRead('b/2')]).toEqual([true, false])
})

test('a file opened by itself opens the rest of its series, and no other file beside it', async () => {
  await writeFiles(folder, { 'a/2': makeDicom({ InstanceNumber: 2 }), 'a/letter.txt': 'private', 'a/b/1': makeDicom({ SeriesInstanceUID: '1.2.9' }) })
  await grantPath(path.join(folder, 'a/1'))
  const readable = async () => {
    const names = ['a/1', 'a/2', 'a/letter.txt', 'a/b/1', 'b/2']
    const answers = await runInWindow(7, () => Promise.all(names.map((name) => isPathAllowedForRead(path.join(folder, name)))))
    return names.filter((_, index) => answers[index])
  }
  await ask('dicom:scanFile', path.join(folder, 'a/1'))
  expect(await readable()).toEqual(['a/1'])
  await writeFiles(folder, { 'a/1': makeDicom({ PixelData: undefined }) })
  await expect(ask('dicom:scanFile', path.join(folder, 'a/1'))).resolves.toMatchObject({ warnings: ['singleFileSeriesFallback'] })
  expect(await readable()).toEqual(['a/1', 'a/2'])
})

test('a folder that is named like the directory of a disc opens nothing beside it, also once it is gone', async () => {
  const chosen = path.join(folder, 'DICOMDIR')
  await writeFiles(folder, { 'DICOMDIR/1': makeDicom() })
  await grantPath(chosen)
  await expect(ask('dicom:scanFile', chosen)).resolves.toMatchObject({ dicomFiles: 0 })
  await rename(chosen, path.join(folder, 'renamed'))
  await expect(ask('dicom:scanFile', chosen)).resolves.toMatchObject({ dicomFiles: 0 })
})

test.each<[string, Record<string, Uint8Array>]>([
  ['a folder', {}],
  ['a folder with a DICOMDIR', { DICOMDIR: makeDicomdir([{ path: 'a/1' }, { path: 'b/cut', attributes: { InstanceNumber: 4 } }, { path: 'c/missing', attributes: { InstanceNumber: 6 } }]) }],
])('files of %s that were still being copied are listed once they are whole', async (_, more) => {
  const late = { 'b/cut': 4, 'b/empty': 5, 'c/missing': 6 }
  const whole = Object.fromEntries(Object.entries(late).map(([name, InstanceNumber]) => [name, makeDicom({ InstanceNumber, SeriesDescription: 'Whole' })]))
  const damaged = makeDicom({ InstanceNumber: 7 }).subarray(0, 140)
  await writeFiles(folder, { ...more, 'b/cut': whole['b/cut']!.subarray(0, 140), 'b/empty': new Uint8Array(), 'b/damaged': damaged })
  await grantPath(folder)
  await ask('dicom:scanFolder', folder)
  await vi.waitFor(() => expect(partials.at(-1)?.phase).toBe('complete'), 20_000)
  const before = partials.length
  await ask('dicom:readIncompleteFiles')
  expect(partials).toHaveLength(before)

  const isNamed = 'DICOMDIR' in more
  const arriving = Object.entries(whole).filter(([name]) => isNamed || name !== 'c/missing')
  await writeFiles(folder, Object.fromEntries(arriving))
  await ask('dicom:readIncompleteFiles')
  const [added, ...others] = partials.slice(before)
  expect(others).toEqual([])
  expect(added).toMatchObject({ isDelta: true, phase: 'complete', dicomFiles: 2 + arriving.length, refusedFiles: 1 })
  expect(added!.refusals!.map(({ filePath }) => path.relative(folder, filePath))).toEqual(['b/damaged'])
  const listed = added!.instances.map(({ filePath, seriesDescription, isDamaged }) => [path.relative(folder, filePath), seriesDescription, isDamaged])
  expect(listed.toSorted()).toEqual(arriving.map(([name]) => [name, 'Whole', undefined]))
  await ask('dicom:readIncompleteFiles')
  expect(partials).toHaveLength(before + 1)
})

test.each<[string, Record<string, Uint8Array>]>([
  ['a folder', {}],
  ['a folder with a DICOMDIR', { DICOMDIR: makeDicomdir([{ path: 'a/1' }, { path: 'later/8', attributes: { InstanceNumber: 8 } }]) }],
])('files that somebody copies into %s after the scan are listed, too', async (_, more) => {
  await writeFiles(folder, more)
  await grantPath(folder)
  await ask('dicom:scanFolder', folder)
  await vi.waitFor(() => expect(partials.at(-1)?.phase).toBe('complete'), 20_000)
  await writeFiles(folder, { 'later/8': makeDicom({ InstanceNumber: 8 }) })
  await vi.waitFor(() => expect(partials.at(-1)?.instances).toMatchObject([{ instanceNumber: 8 }]), 20_000)
})

test('files of another stick do not join the list in the place of those that could not be read', async () => {
  await writeFiles(folder, { 'b/empty': new Uint8Array() })
  await grantPath(folder)
  await ask('dicom:scanFolder', folder)
  const before = partials.length
  await rename(folder, `${folder} pulled out`)
  await writeFiles(folder, { 'b/empty': makeDicom({ InstanceNumber: 3, SeriesInstanceUID: '1.2.9', PatientName: 'Second' }) })
  await ask('dicom:readIncompleteFiles')
  expect(partials).toHaveLength(before)
  // The first stick is back.
  await rm(folder, { recursive: true })
  await rename(`${folder} pulled out`, folder)
  await writeFiles(folder, { 'b/empty': makeDicom({ InstanceNumber: 3 }) })
  await ask('dicom:readIncompleteFiles')
  expect(partials.slice(before)).toMatchObject([{ instances: [{ instanceNumber: 3 }] }])
})

test.each([
  ['dicom:scanFolder', (outside: string) => outside],
  ['dicom:scanFile', (outside: string) => path.join(outside, 'b/2')],
  ['dicom:scanFolders', (outside: string) => [path.join(outside, 'a'), outside]],
  ['dicom:scanFolders', () => []],
  ['dicom:scanFolders', () => [' ']],
  ['dicom:scanFolders', () => 'text'],
])('%s refuses what was not granted', async (channel, argument) => {
  await grantPath(path.join(folder, 'a'))
  await expect(ask(channel, argument(folder))).rejects.toThrow('PATH_NOT_GRANTED')
})

test('a scan that is cancelled while its path is checked does not begin', async () => {
  await grantPath(folder)
  const scan = expect(ask('dicom:scanFolder', folder)).rejects.toThrow('SCAN_CANCELLED')
  await ask('dicom:cancelScan')
  await scan
  expect(partials).toEqual([])
})

test('a new scan ends the one that still runs', async () => {
  await grantPath(folder)
  const first = expect(ask('dicom:scanFolder', folder)).rejects.toThrow('SCAN_CANCELLED')
  await expect(ask('dicom:scanFile', path.join(folder, 'b/2'))).resolves.toMatchObject({ dicomFiles: 1 })
  await first
  expect(new Set(partials.map(({ folderPath }) => folderPath))).toEqual(new Set([path.join(folder, 'b')]))
})
