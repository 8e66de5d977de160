import { mkdtemp, readdir, readFile, rename, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import type { CdFillStatus, CdOpenResult, OpenReadStats, ScanPartial, ScanProgress } from '#shared/studies/scan-records.ts'
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { makeDicom } from '../../tests/dicom/make-dicom.ts'
import { makeDicomdir } from '../../tests/dicom/make-dicomdir.ts'
import { makeSeries } from '../../tests/dicom/make-series.ts'
import { writeFiles } from '../../tests/dicom/write-files.ts'
import { parseFileHeader } from '../../workers/header-parse/parse-file.ts'
import { clearGrantedPaths, grantPath } from '../access/path-grants.ts'
import type { Desktop, DesktopWindow, MessageBox } from '../core/desktop.ts'
import { answerRequest } from '../core/requests.ts'
import { setUserDataFolder } from '../core/user-data-folder.ts'
import { registerMainWindow } from '../core/window-registry.ts'
import { dropWindowState, runInWindow } from '../core/window-scope.ts'
import { readFileBytes } from '../files/file-bytes.ts'
import { registerFileReadRequests } from '../files/file-read-requests.ts'
import { cacheFileBytes } from '../files/read-cache.ts'
import { registerScanRequests } from '../scan/scan-requests.ts'
import { setDiscDrives, type OpticalMount } from './disc-drives.ts'
import { registerDiscRequests } from './disc-requests.ts'
import { currentDisc, leaveAllDiscs } from './disc-session.ts'

vi.hoisted(() => (process.env.ORVELLE_DISC_LOG = '1'))

let folder: string
let mounts: OpticalMount[]
let reads: string[]
/** Each read of the drive waits for this promise. */
let gate: Promise<unknown>
let shown: MessageBox | undefined
let partials: ScanPartial[]
let progress: ScanProgress[]
let told: Readonly<Record<string, unknown[]>>

const disc = (...names: string[]) => path.join(folder, 'disc', ...names)
/** Puts another disc in. A folder made anew where one was deleted could pass for the same. */
async function exchangeDisc(files: Parameters<typeof writeFiles>[1]): Promise<void> {
  await rename(disc(), path.join(folder, 'taken out'))
  await writeFiles(disc(), files)
}
const send = (event: string, payload: unknown) => void told[event]?.push(payload)
const ask = <T>(channel: string, argument?: unknown, window = 1) => answerRequest({ id: window, send }, window, channel, [argument]) as Promise<T>
const fillStatus = () => ask<CdFillStatus>('dicom:getCdFillStatus')
const filled = () => vi.waitFor(async () => expect(await fillStatus()).toMatchObject({ complete: true }), 20_000)
const copies = () => readdir(path.join(folder, 'data/cd-cache'), { recursive: true })

let isDriveBusy = false
async function alone<T>(read: () => Promise<T>): Promise<T> {
  if (isDriveBusy) throw new Error('The drive was asked for two files at once')
  isDriveBusy = true
  return read().finally(() => (isDriveBusy = false))
}

async function openDisc(window = 1): Promise<CdOpenResult> {
  await grantPath(disc())
  return ask('dicom:scanCdMount', disc(), window)
}

beforeAll(() => {
  const desktop = { showMessage: async (_owner: unknown, box: MessageBox) => ((shown = box), 1) }
  registerMainWindow({ id: 1, send } as unknown as DesktopWindow)
  registerDiscRequests(desktop as unknown as Desktop)
  registerScanRequests()
  registerFileReadRequests()
})
beforeEach(async () => {
  folder = await mkdtemp(path.join(tmpdir(), 'discs-'))
  setUserDataFolder(path.join(folder, 'data'))
  mounts = [{ mountPath: disc(), label: 'D:', hasMedia: true }]
  reads = []
  partials = []
  progress = []
  told = { 'dicom:scanPartial': partials, 'dicom:scanProgress': progress, 'fs:sourceChanged': [] }
  gate = Promise.resolve()
  setDiscDrives({
    list: async () => mounts,
    readFile: (file) =>
      alone(async () => {
        reads.push(path.relative(disc(), file))
        await gate
        return readFileBytes(file)
      }),
    readHeader: (file) => alone(() => parseFileHeader(file)),
  })
})
afterEach(async () => {
  for (const window of [1, 2]) await ask('dicom:cancelScan', undefined, window)
  await leaveAllDiscs()
  clearGrantedPaths()
  await rm(folder, { recursive: true })
})

/** Series A is a heart in two phases, series B a plain stack. */
async function writeListedDisc(): Promise<void> {
  const heart = makeSeries({ slices: 3, phases: 2 }, { SeriesDescription: 'A' }).map((attributes, index) => ({ path: `A/${index}`, attributes }))
  const stack = makeSeries({ slices: 3 }, { SeriesNumber: 2 }).map((attributes, index) => ({ path: `B/${index}`, attributes }))
  const files = [...heart, ...stack]
  await writeFiles(disc(), { DICOMDIR: makeDicomdir(files), ...Object.fromEntries(files.map((file) => [file.path, makeDicom(file.attributes)])) })
}

test('log and figures tell how a disc was read, also what no page has asked for', async () => {
  await writeListedDisc()
  let open = () => {}
  gate = new Promise<void>((resolve) => (open = resolve))
  await openDisc()
  const untilAskedFor = (files: number) => vi.waitFor(() => expect(runInWindow(1, currentDisc)?.pageReads).toBe(files), 20_000)
  // The first image is asked for as soon as it is listed.
  await untilAskedFor(1)
  const asked = ask('fs:readFile', disc('B/1'))
  await untilAskedFor(2)
  await vi.waitFor(() => expect(reads).toHaveLength(1), 20_000)
  open()
  await asked
  await filled()
  await ask('fs:readFile', disc('B/1'))
  const figures = await ask<OpenReadStats>('analytics:openReadStats')
  expect(figures).toMatchObject({ misses: 9, cacheWarm: false })
  expect(figures.bytes).toBeGreaterThan(9 * makeDicom().length)

  const logs = path.join(folder, 'data/logs/cd-perf')
  const [log = ''] = await readdir(logs)
  expect(log).toMatch(/^session-\d+\.jsonl$/)
  const events = await vi.waitFor(async () => {
    const lines = (await readFile(path.join(logs, log), 'utf8')).trim().split('\n').map((line) => JSON.parse(line) as Record<string, unknown>)
    expect(lines.map(({ src, event }) => src ?? event)).toEqual(expect.arrayContaining(['ram', 'ingest complete']))
    return lines
  }, 20_000)
  const of = (event: string) => events.filter((line) => line.event === event)
  expect(events[0]).toEqual({ t: expect.any(Number), event: 'scanCdMount start', mountPath: disc() })
  expect(of('scanCdMount bootstrap return')).toMatchObject([{ dicomFiles: 9, displayable: 9, warnings: [expect.stringContaining('DICOMDIR')] }])
  expect(of('ingest start')).toMatchObject([{ files: 9, folder: disc(), epoch: expect.any(Number) }])
  expect(of('readEnd').filter(({ src }) => src === 'cd')).toHaveLength(9)
  expect(of('fillBatch').reduce((files, batch) => files + Number(batch.files), 0)).toBeGreaterThan(6)
  expect(of('windowWarm')).toMatchObject([{ series: expect.stringMatching(/\.2$/), windowSize: 41 }])
  expect(of('ingest complete')).toMatchObject([{ files: 9, ingested: 9 }])
})

test('log and figures tell how the files of a folder were read', async () => {
  await writeFiles(disc(), { IM: makeDicom() })
  await grantPath(disc())
  // The first line finds out that the log of the test before has gone.
  for (let time = 0; time < 2; time++) {
    await ask('dicom:scanFolder', disc())
    await ask('fs:readFile', disc('IM'))
  }
  const figures = await ask<OpenReadStats>('analytics:openReadStats')
  expect(figures.hits + figures.misses).toBeGreaterThan(0)
  const logs = path.join(folder, 'data/logs/cd-perf')
  const [log = ''] = await readdir(logs)
  expect(await readFile(path.join(logs, log), 'utf8')).toContain(`"event":"readEnd","src":"cd"`)
})

test('a disc is listed at once and read once; what memory gives up comes from copies, which go with the disc', async () => {
  await writeListedDisc()
  expect(await openDisc()).toMatchObject({ ok: true, scan: { dicomFiles: 9, displayableFiles: 9 } })
  await filled()
  const inOrder = [...Array.from({ length: 6 }, (_, index) => `A/${index}`), 'B/0', 'B/1', 'B/2']
  expect(reads).toEqual(inOrder)

  await vi.waitFor(async () => expect(await copies()).toHaveLength(1 + inOrder.length), 20_000)
  runInWindow(1, () => cacheFileBytes('all that memory holds', new Uint8Array(512 * 1024 * 1024)))
  expect(Buffer.from(await ask<Uint8Array>('fs:readFile', disc('B/1')))).toEqual(makeDicom(makeSeries({ slices: 3 }, { SeriesNumber: 2 })[1]))
  expect(reads).toEqual(inOrder)

  await writeFiles(folder, { 'other/image': makeDicom() })
  await grantPath(path.join(folder, 'other'))
  await ask('dicom:scanFolder', path.join(folder, 'other'))
  await vi.waitFor(async () => expect(await copies()).toEqual([]), 20_000)
})

test('neither memory nor copies stand in for a disc that was changed and then put back', async () => {
  await writeListedDisc()
  await openDisc()
  await filled()
  const [image, another] = [1, 2].map((SeriesNumber) => makeDicom({ SeriesNumber, SeriesDescription: 'Other' }))
  const readOther = () => answerRequest({ id: 1, send: () => {} }, 1, 'fs:readFile', [disc('B/1'), { generation: 0, listed: { seriesInstanceUID: '1.2.826.0.1.3680043.10.1.1.1' } }])
  await expect(readOther()).rejects.toThrow('SOURCE_CHANGED')
  await writeFiles(disc(), { 'B/1': another! })
  await expect(readOther()).rejects.toThrow('SOURCE_CHANGED')
  await writeFiles(disc(), { 'B/1': image! })
  expect(await readOther()).toEqual(new Uint8Array(image!))
})

test('a disc in the place of another one gives its own images, though their files have the same names', async () => {
  const write = (PatientName: string) => writeFiles(disc(), { DICOMDIR: makeDicomdir([{ path: 'IM' }]), IM: makeDicom({ PatientName }) })
  /** What the drive has read, until the test lets it answer. */
  const answers: (() => void)[] = []
  const readFile = async (file: string) => {
    const bytes = await readFileBytes(file)
    return new Promise<Uint8Array>((resolve) => answers.push(() => resolve(bytes)))
  }
  setDiscDrives({ list: async () => mounts, readFile, readHeader: parseFileHeader })
  await write('First')
  await openDisc()
  const asked = expect(ask('fs:readFile', disc('IM'))).rejects.toThrow('OPTICAL_READ_ABORTED')
  await vi.waitFor(() => expect(answers).toHaveLength(1), 20_000)
  await write('Second')
  const opened = openDisc()
  await asked
  answers[0]!()
  await opened
  const read = ask<Uint8Array>('fs:readFile', disc('IM'))
  await vi.waitFor(() => expect(answers).toHaveLength(2), 20_000)
  answers[1]!()
  expect(Buffer.from(await read)).toEqual(makeDicom({ PatientName: 'Second' }))
})

test.each(['dicom:scanCdMount', 'dicom:scanFolder'])('nothing of a disc that is put in while %s reads another one joins the list, and the user is told', async (channel) => {
  await writeListedDisc()
  let open = () => {}
  gate = new Promise<void>((resolve) => (open = resolve))
  await grantPath(disc())
  await ask(channel, disc())
  await exchangeDisc({ DICOMDIR: makeDicomdir([{ path: 'A/1' }]), 'A/1': makeDicom({ SeriesNumber: 7, PatientName: 'Second' }), 'C/1': makeDicom({ SeriesNumber: 8, PatientName: 'Second' }) })
  open()
  await vi.waitFor(() => expect(partials.at(-1)).toMatchObject({ phase: 'complete', dicomFiles: 9 }), 20_000)
  expect(partials.flatMap(({ instances }) => instances).filter(({ patientName }) => patientName === 'Second')).toEqual([])
  expect(told['fs:sourceChanged']).toContain('replaced')
})

test.each([
  ['without a DICOMDIR', {}],
  ['whose DICOMDIR names one file', { DICOMDIR: makeDicomdir([{ path: 'IM1' }]) }],
])('of a disc %s that is replaced while it is read, the rest is missing from the list', async (_, more) => {
  const discOf = (PatientName: string, SeriesNumber: number) =>
    Object.fromEntries(makeSeries({ slices: 3 }, { PatientName, SeriesNumber }).map((attributes, index) => [`IM${index + 1}`, makeDicom(attributes)]))
  await writeFiles(disc(), { ...more, ...discOf('First', 1) })
  const readFile = async (file: string) => {
    if (file === disc('IM2')) await exchangeDisc({ ...more, ...discOf('Second', 2) })
    return readFileBytes(file)
  }
  setDiscDrives({ list: async () => mounts, readFile, readHeader: parseFileHeader })
  await openDisc()
  const last = await vi.waitFor(() => partials.find(({ phase }) => phase === 'complete') ?? Promise.reject(new Error('not yet')), 20_000)
  expect(partials.flatMap(({ instances }) => instances).filter(({ patientName }) => patientName === 'Second')).toEqual([])
  expect(last).toMatchObject({ dicomFiles: 2, refusals: [{ filePath: disc('IM3') }] })
})

test('a file that cannot be read is counted as such, and nothing waits for it', async () => {
  await writeListedDisc()
  let open = () => {}
  gate = new Promise<void>((resolve) => (open = resolve))
  await openDisc()
  await rm(disc('B/1'))
  const read = expect(ask('fs:readFile', disc('B/1'))).rejects.toThrow('ENOENT')
  open()
  await read
  await filled()
  expect((await fillStatus()).rows).toMatchObject([{ loaded: 6, total: 6 }, { loaded: 2, failed: 1, total: 3 }])
})

test('what the DICOMDIR does not name is found last', async () => {
  await writeListedDisc()
  await writeFiles(disc(), { 'A/bad': makeDicom().subarray(0, 140), 'C/1': makeDicom({ SeriesNumber: 3 }), 'C/2': makeDicom({ SeriesNumber: 3, InstanceNumber: 2 }), 'viewer.exe': 'MZ'.repeat(50_000) })
  await openDisc()
  const last = await vi.waitFor(() => partials.find(({ phase }) => phase === 'complete') ?? Promise.reject(new Error('not yet')), 20_000)
  expect(last).toMatchObject({ dicomFiles: 11, displayableFiles: 11, seriesEnrichedCount: 3, seriesEnrichedTotal: 3, refusals: [{ filePath: disc('A/bad'), reason: 'unparsable' }] })
  expect([reads.length, reads.at(-1)]).toEqual([11, 'C/2'])
})

test('a document that the DICOMDIR gives no name gets that of its header, and is not read whole', async () => {
  const attributes = { SOPClassUID: '1.2.840.10008.5.1.4.1.1.104.1', Modality: 'DOC', PixelData: undefined }
  await writeFiles(disc(), { DICOMDIR: makeDicomdir([{ path: 'DOC/1', attributes }]), 'DOC/1': makeDicom({ ...attributes, SeriesDescription: 'Letter' }) })
  await openDisc()
  await vi.waitFor(() => expect(partials.at(-1)).toMatchObject({ phase: 'complete' }), 20_000)
  expect(partials.flatMap(({ instances }) => instances).at(-1)).toMatchObject({ kind: 'document', seriesDescription: 'Letter' })
  expect(reads).toEqual([])
})

test('without a DICOMDIR the start of every file is read, one at a time, and only images are read whole', async () => {
  const damaged = makeDicom().subarray(0, 140)
  await writeFiles(disc(), { 'viewer.exe': 'MZ'.repeat(50_000), 'x/2': makeDicom({ InstanceNumber: 2 }), 'x/1': makeDicom(), 'x/3': damaged })
  const opening = openDisc()
  await vi.waitFor(() => expect(reads).not.toEqual([]), 20_000)
  const asked = Promise.all(['x/1', 'x/2', 'x/3'].map((name) => ask('fs:readFile', disc(name))))
  const refusals = [{ filePath: disc('x/3'), reason: 'unparsable' }]
  expect(await opening).toMatchObject({ ok: true, scan: { totalFiles: 4, dicomFiles: 2, rejectedFiles: 2, refusedFiles: 1, refusals } })
  await asked
  // The user follows how the disc is listed before anything is read.
  expect(progress[0]).toEqual({ filesProcessed: 1, dicomFilesFound: 0 })
  expect(progress.at(-1)).toEqual({ filesProcessed: 4, dicomFilesFound: 2, totalFilesExpected: 4 })
  expect(reads.toSorted()).toEqual(['x/1', 'x/2', 'x/3'])
  await rm(disc('x'), { recursive: true })
  expect(await openDisc()).toEqual({ ok: false, code: 'NO_DICOM' })
  await rm(disc(), { recursive: true })
  expect(await openDisc()).toEqual({ ok: false, code: 'READ_ERROR' })
})

test('a second window gets a disc once the first has read its own', async () => {
  await writeListedDisc()
  let open = () => {}
  gate = new Promise<void>((resolve) => (open = resolve))
  await openDisc(1)
  expect(await ask('dicom:pickCdMount', undefined, 2)).toEqual({ ok: false, code: 'CD_IN_USE' })
  expect(await openDisc(2)).toEqual({ ok: false, code: 'CD_IN_USE' })
  open()
  await filled()
  expect(await openDisc(2)).toMatchObject({ ok: true })
})

test('what the user picks or drops is offered, and nothing else can be opened', async () => {
  await writeFiles(folder, { 'disc/x/1': '', 'beside/1': '' })
  await expect(ask('dicom:scanCdMount', disc())).rejects.toThrow('PATH_NOT_GRANTED')
  expect(await ask('dicom:prepareDroppedCdMount', disc('x'))).toEqual({ ok: false, code: 'NO_DISC' })
  await grantPath(disc('x'))
  await grantPath(path.join(folder, 'beside'))
  expect(await ask('dicom:prepareDroppedCdMount', path.join(folder, 'beside'))).toEqual({ ok: false, code: 'NO_DISC' })
  await expect(ask('dicom:scanCdMount', path.join(folder, 'beside'))).rejects.toThrow('PATH_NOT_GRANTED')
  expect(await ask('dicom:prepareDroppedCdMount', disc('x'))).toEqual({ ok: true, mountPath: disc() })

  mounts = [{ mountPath: '/empty', label: 'E:', hasMedia: false }, ...mounts]
  expect(await ask('dicom:pickCdMount')).toEqual({ ok: true, mountPath: disc() })
  expect(shown).toBeUndefined()
  mounts = [{ mountPath: '/first', label: 'F:', hasMedia: true }, ...mounts]
  expect(await ask('dicom:pickCdMount')).toEqual({ ok: true, mountPath: disc() })
  expect(shown?.buttons).toEqual(['F:', 'D:', 'Cancel'])
})

test.each([
  ['not valid', 'no list'],
  ['not valid', [' ']],
  ['not on the open disc', ['/etc/passwd']],
  ['too many', Array.from({ length: 2001 }, () => '/x')],
])('a list of files for thumbnails is refused when it is, or has, %s', async (error, paths) => {
  await writeListedDisc()
  await openDisc()
  expect(await ask('dicom:registerThumbnailTargets', paths)).toEqual({ ok: false, error: expect.stringContaining(error) })
})

test('a window that closes before its disc is read leaves it to the others', async () => {
  await writeListedDisc()
  const asked = openDisc(3)
  dropWindowState(3)
  await expect(asked).rejects.toThrow('WINDOW_CLOSED')
  expect(await openDisc()).toMatchObject({ ok: true })
})
