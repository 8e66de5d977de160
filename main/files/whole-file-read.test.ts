import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import type { CdFillRow } from '#shared/studies/scan-records.ts'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { writeFiles } from '../../tests/dicom/write-files.ts'
import { clearAllowedReadRoots, setAllowedReadRoots } from '../access/read-allowlist.ts'
import { prefetchImages } from '../scan/folder-prefetch.ts'
import { clearFileReadCache, getCachedFileBytes } from './read-cache.ts'
import { readWholeFile } from './whole-file-read.ts'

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
  const before = readWholeFile(file)
  clearFileReadCache()
  const after = readWholeFile(file)
  await expect(before).rejects.toThrow('OPTICAL_READ_ABORTED')
  expect(Buffer.from(await after).toString()).toBe('first')
  expect(getCachedFileBytes(file)).toBe(await after)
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
