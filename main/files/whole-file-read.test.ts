import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import type { CdFillRow } from '#shared/studies/scan-records.ts'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { listedObject } from '#shared/images/listed-object.ts'
import { makeDicom, type Attributes, type Encoding } from '../../tests/dicom/make-dicom.ts'
import { writeFiles } from '../../tests/dicom/write-files.ts'
import { parseFileHeaderSync } from '../../workers/header-parse/parse-file.ts'
import { clearAllowedReadRoots, setAllowedReadRoots } from '../access/read-allowlist.ts'
import { prefetchImages } from '../scan/folder-prefetch.ts'
import { clearFileReadCache, getCachedFileBytes } from './read-cache.ts'
import { hasGrown, readWholeFile } from './whole-file-read.ts'

let folder: string
let files: string[]
beforeEach(async () => {
  folder = await mkdtemp(path.join(tmpdir(), 'reads-'))
  files = await writeFiles(folder, { a: 'first', b: 'second', c: '' })
  setAllowedReadRoots([folder])
})
afterEach(async () => {
  clearFileReadCache()
  clearAllowedReadRoots()
  await rm(folder, { recursive: true })
})

test('a source opened again is read anew, while the reads of its first opening are dropped', async () => {
  const [file = ''] = files
  const before = readWholeFile(file, {})
  clearFileReadCache()
  const after = readWholeFile(file, {})
  await expect(before).rejects.toThrow('OPTICAL_READ_ABORTED')
  expect(Buffer.from(await after).toString()).toBe('first')
  expect(getCachedFileBytes(file)).toBe(await after)
})

test('a file that was still being copied can be had whole later', async () => {
  const [file = ''] = files
  const { length } = await readWholeFile(file, {})
  expect(await hasGrown(file, length)).toBe(false)
  await writeFiles(folder, { a: 'first and last' })
  expect(Buffer.from(await readWholeFile(file, {})).toString()).toBe('first')
  expect(await hasGrown(file, length)).toBe(true)
  expect(Buffer.from(await readWholeFile(file, {})).toString()).toBe('first and last')
})

test('images are read into memory series by series, until another source is opened', async () => {
  const records = files.map((filePath, index) => ({ filePath, seriesInstanceUID: index < 2 ? '1' : '2', hasPixelData: true }))
  const rows: (readonly CdFillRow[])[] = []
  const session = new AbortController()
  await prefetchImages(records, session.signal, (sent) => rows.push(sent))
  expect(files.every((file) => getCachedFileBytes(file))).toBe(true)
  expect([rows[0], rows.at(-1)]).toEqual([
    [{ seriesUID: '1', loaded: 0, total: 2 }, { seriesUID: '2', loaded: 0, total: 1 }],
    [{ seriesUID: '1', loaded: 2, total: 2 }, { seriesUID: '2', loaded: 1, total: 1 }],
  ])

  clearFileReadCache()
  const stopped = prefetchImages(records, session.signal, (sent) => rows.push(sent))
  session.abort()
  const sentBefore = rows.length
  await stopped
  expect([rows.length, files.some((file) => getCachedFileBytes(file))]).toEqual([sentBefore, false])
})

const JPEG: Encoding = { transferSyntax: '1.2.840.10008.1.2.4.50', frames: [[new Uint8Array(300)], [new Uint8Array(300)]] }
test.each<[string, Attributes?, Encoding?]>([
  ['an image'],
  ['an implicit one', {}, { transferSyntax: 'implicit' }],
  ['a big endian one', {}, { transferSyntax: 'bigEndian' }],
  ['a deflated one', { '00091010:OB': new Uint8Array(100_000) }, { transferSyntax: 'deflated' }],
  ['one without a meta header', {}, { meta: false }],
  ['several frames', { NumberOfFrames: 2 }, JPEG],
  ['an image without a UID', { SOPInstanceUID: undefined }],
  ['one whose name has letters of its own', { SpecificCharacterSet: 'ISO_IR 192', PatientName: Buffer.from('Öz^Şule') }],
  ['a report', { SOPClassUID: '1.2.840.10008.5.1.4.1.1.88.11', Modality: 'SR', PixelData: undefined }],
])('a file gives what is listed there and nothing else, however often it is replaced: %s', async (_, attributes = {}, encoding = {}) => {
  const image = makeDicom({ StudyInstanceUID: '1.2.3', ...attributes }, encoding)
  const another = makeDicom({ StudyInstanceUID: '1.2.4', ...attributes }, encoding)
  const [file = ''] = await writeFiles(folder, { a: image })
  const listed = listedObject(parseFileHeaderSync(file).instance!)
  expect(await readWholeFile(file, listed)).toEqual(new Uint8Array(image))

  await writeFiles(folder, { a: another })
  expect(await readWholeFile(file, listed)).toEqual(new Uint8Array(image))
  clearFileReadCache()
  for (let time = 0; time < 2; time++) await expect(readWholeFile(file, listed)).rejects.toThrow('SOURCE_CHANGED')
  const listedAnew = listedObject(parseFileHeaderSync(file).instance!)
  expect(await readWholeFile(file, listedAnew)).toEqual(new Uint8Array(another))

  await writeFiles(folder, { a: image })
  expect(await readWholeFile(file, listed)).toEqual(new Uint8Array(image))
})
