import { renameSync, writeFileSync } from 'node:fs'
import { mkdir, mkdtemp, rm, symlink, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import type { ScanPartial } from '#shared/studies/scan-records.ts'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { makeDicom } from '../../tests/dicom/make-dicom.ts'
import { makeDicomdir } from '../../tests/dicom/make-dicomdir.ts'
import { writeFiles } from '../../tests/dicom/write-files.ts'
import { setAllowedReadRoots } from '../access/read-allowlist.ts'
import { readWholeFile } from '../files/whole-file-read.ts'
import { readImagesAhead } from './folder-prefetch.ts'
import { scanFile } from './scan-file.ts'
import { openScanFeed } from './scan-feed.ts'
import { scanFolder, scanFolders } from './scan-folder.ts'
import type { ScanOptions } from './scan-options.ts'

let folder: string
let session: AbortController
beforeEach(async () => {
  folder = await mkdtemp(path.join(tmpdir(), 'scan-'))
  session = new AbortController()
})
afterEach(async () => {
  session.abort()
  await rm(folder, { recursive: true })
})

/** Holds what a page would hold. */
function listen(): { options: ScanOptions; partials: ScanPartial[]; records: Map<string, InstanceRecord> } {
  const partials: ScanPartial[] = []
  const records = new Map<string, InstanceRecord>()
  const onPartial = (partial: ScanPartial) => {
    partials.push(partial)
    if (!partial.isDelta) records.clear()
    for (const record of partial.instances) records.set(path.relative(folder, record.filePath), record)
  }
  return { options: { signal: session.signal, onPartial }, partials, records }
}

const slice = (InstanceNumber: number, more = {}) => makeDicom({ InstanceNumber, ...more })

test('finds every DICOM file and says why others are refused', async () => {
  await writeFiles(folder, {
    'a/IM1': slice(1),
    'a/IM2': slice(2),
    'b/bare': makeDicom({ InstanceNumber: 3, Rows: 600, Columns: 600 }, { preamble: false, meta: false }),
    'b/notes.txt': 'no image',
    'b/unplaced': slice(4, { StudyInstanceUID: undefined }),
  })
  const { options, partials, records } = listen()
  const result = await scanFolder(folder, options)
  expect([...records.keys()].toSorted()).toEqual(['a/IM1', 'a/IM2', 'b/bare'])
  expect(result).toMatchObject({ folderPath: folder, totalFiles: 5, dicomFiles: 3, displayableFiles: 3, rejectedFiles: 2, refusedFiles: 1, warnings: [] })
  expect(result.refusals).toEqual([{ filePath: path.join(folder, 'b/unplaced'), reason: 'unidentified' }])
  expect(partials.at(-1)).toMatchObject({ phase: 'complete', folderPath: folder, dicomFiles: 3 })
})

test.runIf(process.platform === 'linux')('names that differ in case only are two files', async () => {
  await writeFiles(folder, { IM1: slice(1), im1: slice(2) })
  expect(await scanFolder(folder, listen().options)).toMatchObject({ dicomFiles: 2 })
})

test.runIf(process.platform === 'linux')('files named in an old character set can be opened', async () => {
  const [Ş, Ç] = ['\xde', '\xc7']
  const inFolder = (...names: string[]) => Buffer.concat([Buffer.from(folder), Buffer.from(['', ...names].join('/'), 'latin1')])
  await mkdir(inFolder(`${Ş}eker`))
  for (const [index, name] of [`${Ş}.dcm`, `${Ç}.dcm`].entries()) await writeFile(inFolder(`${Ş}eker`, name), slice(index + 1))
  const { options, records } = listen()
  expect(await scanFolder(folder, options)).toMatchObject({ dicomFiles: 2, refusals: [] })
  setAllowedReadRoots([folder])
  for (const { filePath } of records.values()) expect(await readWholeFile(filePath, {})).toHaveLength(slice(1).length)
})

test('a DICOMDIR lists its files before they are read; the headers, and files that it does not name, follow', async () => {
  const frames = { NumberOfFrames: 3, Modality: 'XC' }
  await writeFiles(folder, {
    DICOMDIR: makeDicomdir([
      { path: 'IM/1', attributes: { ...frames, SeriesDescription: 'Of another patient' } },
      { path: 'IM/2', attributes: { InstanceNumber: 2 } },
      { path: 'IM/4', attributes: { InstanceNumber: 4 } },
    ]),
    'IM/1': makeDicom(frames),
    'IM/2': slice(2, { SeriesDescription: 'Head' }),
    'IM/4': slice(4).subarray(0, 140),
    'added/3': slice(3),
  })
  const { options, partials, records } = listen()
  const result = await scanFolder(folder, options)
  expect(result).toMatchObject({ totalFiles: 3, dicomFiles: 3, displayableFiles: 3 })
  expect(result.warnings).toEqual(['Indexed 3 file(s) via DICOMDIR (DICOMDIR).'])
  expect(partials.map(({ phase }) => phase)).toEqual(['bootstrap'])

  await vi.waitFor(() => expect(partials.at(-1)?.phase).toBe('complete'), 20_000)
  expect([...records.keys()].toSorted()).toEqual(['IM/1', 'IM/2', 'IM/4', 'added/3'])
  expect(records.get('IM/1')).toMatchObject({ numberOfFrames: 3, directoryRecordOrder: 1 })
  expect(records.get('IM/2')).toMatchObject({ seriesDescription: 'Head' })
  expect(records.get('IM/4')).toMatchObject({ isDamaged: true })
  expect(partials.flatMap((partial) => partial.enrichedSeriesUIDs ?? [])).toHaveLength(1)
})

describe('names what it leaves out', () => {
  const named = (...names: string[]) => makeDicomdir(names.map((name, index) => ({ path: name, attributes: { InstanceNumber: index + 1 } })))
  const damaged = slice(1).subarray(0, 140)
  const zip = Buffer.from('PK')
  const link = (target: string) => ({ target })
  test.each<[string, Record<string, Uint8Array | { target: string }>, Record<string, string>, number?]>([
    ['a damaged image', { 1: slice(1), bad: damaged }, { bad: 'unparsable' }],
    ['a damaged image beside a DICOMDIR', { DICOMDIR: named('1'), 1: slice(1), bad: damaged }, { bad: 'unparsable' }],
    ['an image from before DICOM', { 1: slice(1), old: makeDicom({ SOPClassUID: undefined, SOPInstanceUID: undefined, StudyInstanceUID: undefined, SeriesInstanceUID: undefined, '00080010:SH': 'ACR-NEMA 2.0' }, { preamble: false, meta: false }) }, { old: 'unidentified' }],
    ['an image of no series', { bad: slice(1, { SeriesInstanceUID: undefined }) }, { bad: 'unidentified' }],
    ['an image that is not where the DICOMDIR says', { DICOMDIR: named('1', 'a/2'), 1: slice(1) }, { 'a/2': 'missing' }],
    ['not one that lies elsewhere', { DICOMDIR: named('1', 'a/2'), 1: slice(1), 'b/2': slice(2) }, {}],
    ['not a list of other files, whatever its name', { 'index.dcm': named('9'), 1: slice(1) }, {}],
    ['not the directory of a disc, be it empty or damaged', { DICOMDIR: new Uint8Array(), 'a/DICOMDIR': damaged, 1: slice(1), 2: damaged }, { 2: 'unparsable' }],
    ['a folder of links', { a: link('/x/1'), b: link('/x/2') }, { a: 'link', b: 'link' }],
    ['a link among images, not one among programs', { 1: slice(1), 2: link('/x/2'), 'bin/java': link('/x/java') }, { 2: 'link' }],
    ['an archive where nothing else is', { 'a/1.zip': zip }, { 'a/1.zip': 'archive' }],
    ['an archive beside images, not one among programs', { 1: slice(1), 'other.zip': zip, 'bin/library.zip': zip }, { 'other.zip': 'archive' }],
    ['an archive beside folders of images', { 'ann/head/1': slice(1), 'bob.zip': zip, 'bin/library.zip': zip }, { 'bob.zip': 'archive' }],
    ['no archive that belongs to a disc', { 'disc/DICOMDIR': named('IM/1'), 'disc/IM/1': slice(1), 'disc/viewer.zip': zip, 'bob.zip': zip }, { 'bob.zip': 'archive' }],
    ['an empty file among images, not one among programs', { 1: slice(1), 2: new Uint8Array(), 'bin/lock': new Uint8Array(), 'b/3.dcm': new Uint8Array() }, { 2: 'empty', 'b/3.dcm': 'empty' }],
    ['an image that only iCloud holds', { 1: slice(1), '.2.dcm.icloud': zip }, { '2.dcm': 'unreadable' }],
    ['nothing of what systems add to a drive', { 1: slice(1), '._1.dcm': zip, '__MACOSX/2.dcm': zip, '$RECYCLE.BIN/S-1/3': slice(3), '.Trash-1000/files/4': slice(4), '.Trashes/501/5.dcm': damaged, 'System Volume Information/6.dcm': damaged, 'lost+found/#7': damaged }, {}],
    ['files beyond the limit', { 1: slice(1), 2: slice(2), 3: slice(3) }, {}, 2],
    ['files beyond the limit, beside a DICOMDIR', { DICOMDIR: named('1'), 1: slice(1), 2: slice(2), 3: slice(3) }, {}, 2],
  ])('%s', async (_, files, refused, maxFiles) => {
    for (const [name, content] of Object.entries(files)) {
      if (content instanceof Uint8Array) await writeFiles(folder, { [name]: content })
      else await mkdir(path.dirname(path.join(folder, name)), { recursive: true }).then(() => symlink(content.target, path.join(folder, name)))
    }
    const { options, partials } = listen()
    await scanFolder(folder, { ...options, maxFiles })
    const last = await vi.waitFor(() => partials.find(({ phase }) => phase === 'complete') ?? Promise.reject(new Error('not yet')), 20_000)
    const refusals = Object.fromEntries((last.refusals ?? []).map(({ filePath, reason }) => [path.relative(folder, filePath), reason]))
    expect([refusals, last.refusedFiles, last.fileLimit]).toEqual([refused, Object.keys(refused).length, maxFiles])
  })
})

test.each(['$RECYCLE.BIN', '.Trashes', 'System Volume Information'])('deleted studies in %s are found only when that folder itself is opened', async (name) => {
  await writeFiles(folder, { 1: slice(1), [`${name}/501/2`]: slice(2), [`${name}/DICOMDIR`]: makeDicomdir([{ path: '501/2' }]) })
  expect(await scanFolder(folder, listen().options)).toMatchObject({ totalFiles: 1, dicomFiles: 1, warnings: [] })
  const { options, records } = listen()
  await scanFolder(path.join(folder, name), options)
  expect([...records.keys()]).toEqual([`${name}/501/2`])
})

test('a DICOMDIR whose files are all missing does not hide the images', async () => {
  await writeFiles(folder, { DICOMDIR: makeDicomdir([{ path: 'GONE' }]), image: slice(1) })
  const { options, records } = listen()
  expect(await scanFolder(folder, options)).toMatchObject({ dicomFiles: 1, refusals: [] })
  expect([...records.keys()]).toEqual(['image'])
})

test('several folders and files give one list; what lies inside another folder counts once', async () => {
  await writeFiles(folder, { 'a/1': slice(1), 'a/inner/2': slice(2), 'b/3': slice(3), 'c/4': slice(4), 'c/5': slice(5) })
  const { options, records } = listen()
  const result = await scanFolders(['a/inner', 'b', 'a', 'a/1', 'c/4'].map((name) => path.join(folder, name)), options)
  expect(result).toMatchObject({ folderPath: path.join(folder, 'a/inner'), totalFiles: 4, dicomFiles: 4 })
  expect([...records.keys()].toSorted()).toEqual(['a/1', 'a/inner/2', 'b/3', 'c/4'])
})

test.each([
  ['the whole stick', ['']],
  ['two folders of it', ['A', 'B']],
])('nothing of a stick joins the list of another one that was pulled out during the scan, and the rest is missing from it: %s', async (_, opened) => {
  const stickOf = (PatientName: string) => Object.fromEntries(Array.from({ length: 400 }, (_, index) => [`${index < 200 ? 'A' : 'B'}/IM${index}`, slice(index, { PatientName })]))
  const [stick, other] = [path.join(folder, 'stick'), path.join(folder, 'other')]
  await writeFiles(stick, stickOf('First'))
  // Written at the same moment, files of one length would pass for the same ones.
  await writeFiles(other, stickOf('Second'))
  const { options, records } = listen()
  const onPartial = (partial: ScanPartial) => {
    options.onPartial!(partial)
    if (partial.isDelta) return
    renameSync(stick, `${stick} pulled out`)
    renameSync(other, stick)
  }
  const { refusedFiles } = await scanFolders(opened.map((name) => path.join(stick, name)), { ...options, onPartial })
  expect(new Set([...records.values()].map(({ patientName }) => patientName))).toEqual(new Set(['First']))
  expect([refusedFiles! > 0, records.size + refusedFiles!]).toEqual([true, 400])
})

test('when a series is moved away during the scan, all others stay whole, and only that one counts as cut', async () => {
  const series = (name: string, images: number) => Object.fromEntries(Array.from({ length: images }, (_, index) => [`${name}/${index}`, slice(index, { SeriesInstanceUID: name })]))
  // The scan reads in portions, and has some of the first series when that goes.
  await writeFiles(folder, { ...series('1', 600), ...series('2', 200) })
  const { options, records } = listen()
  const onPartial = (partial: ScanPartial) => {
    options.onPartial!(partial)
    if (!partial.isDelta) renameSync(path.join(folder, '1'), `${folder}-moved`)
  }
  const { cutSeriesUIDs } = await scanFolder(folder, { ...options, onPartial })
  await rm(`${folder}-moved`, { recursive: true })
  const listed = [...records.values()].map(({ seriesInstanceUID }) => seriesInstanceUID)
  expect([listed.includes('1'), listed.filter((uid) => uid === '2').length, cutSeriesUIDs]).toEqual([true, 200, ['1']])
})

test('a program that rewrites files during the scan leaves neither their old series nor the new one complete', async () => {
  setAllowedReadRoots([folder])
  await writeFiles(folder, { 1: slice(1, { SeriesInstanceUID: '1' }), 2: slice(2, { SeriesInstanceUID: '2' }), 3: slice(3, { SeriesInstanceUID: '3' }) })
  const { options, partials } = listen()
  const rewrite = (partial: ScanPartial) => {
    options.onPartial!(partial)
    if (!partial.isDelta) writeFileSync(path.join(folder, '1'), slice(1, { SeriesInstanceUID: '2' }))
  }
  await scanFolder(folder, { ...options, onPartial: rewrite })
  await vi.waitFor(() => expect(new Set(partials.at(-1)?.cutSeriesUIDs)).toEqual(new Set(['1', '2'])), 20_000)
})

test('opening something else while rewritten files are told of ends that quietly', async () => {
  setAllowedReadRoots([folder])
  await writeFiles(folder, { 1: slice(1) })
  const feed = openScanFeed(folder, { signal: session.signal })
  feed.put({ filePath: path.join(folder, '1'), hasPixelData: true, seriesInstanceUID: 'another' })
  const flush: typeof feed.flush = (phase) => {
    session.abort()
    return feed.flush(phase)
  }
  await readImagesAhead({ ...feed, flush }, { signal: session.signal })
  expect(session.signal.aborted).toBe(true)
})

test('stops at the file limit and says so', async () => {
  await writeFiles(folder, { 1: slice(1), 2: slice(2), 3: slice(3) })
  const result = await scanFolder(folder, { signal: session.signal, maxFiles: 2 })
  expect(result).toMatchObject({ totalFiles: 2, warnings: ['Scan stopped after 2 files to avoid runaway folders.'] })
  expect(await scanFolder(folder, { signal: session.signal, maxFiles: 3 })).toMatchObject({ totalFiles: 3, warnings: [] })
})

test('a folder that does not exist is an error, not an empty list', async () => {
  await expect(scanFolder(path.join(folder, 'gone'), listen().options)).rejects.toThrow('ENOENT')
})

test('a cancelled scan is refused at once and sends nothing more', async () => {
  await writeFiles(folder, Object.fromEntries(Array.from({ length: 300 }, (_, index) => [index, slice(index)])))
  const onPartial = vi.fn(() => session.abort(new Error('SCAN_CANCELLED')))
  await expect(scanFolder(folder, { signal: session.signal, onPartial })).rejects.toThrow('SCAN_CANCELLED')
  await new Promise((resolve) => setTimeout(resolve, 400))
  expect(onPartial).toHaveBeenCalledOnce()
})

test('a chosen file stands alone, unless it is an image without pixels', async () => {
  const withoutPixels = makeDicom({ PixelData: undefined })
  await writeFiles(folder, { empty: withoutPixels, 'below/2': slice(2), 'below/other': slice(3, { SeriesInstanceUID: '1.9' }) })
  const alone = listen()
  expect(await scanFile(path.join(folder, 'below/2'), alone.options)).toMatchObject({ dicomFiles: 1, warnings: [] })
  const { options, records } = listen()
  const result = await scanFile(path.join(folder, 'empty'), options)
  expect(result).toMatchObject({ folderPath: folder, dicomFiles: 2, displayableFiles: 1, warnings: ['singleFileSeriesFallback'] })
  expect([...records.keys()].toSorted()).toEqual(['below/2', 'empty'])
})
