/** Tries from inside the program's own pages what these can reach on the computer. */
import { mkdtemp, realpath, rm, symlink } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { makeSeries } from './dicom/make-series.ts'
import { writeDicomFiles } from './dicom/write-files.ts'
import { eventually, spawnProgram, startProgram, type RunningProgram } from './start-program.ts'

let root: string
let program: RunningProgram
let second: Page
const at = (...names: string[]) => path.join(root, ...names)

const scan = (page: Page, folder: string) => page.evaluate(async (place) => (await vexa.scanFolder(place)).dicomFiles, folder)
const read = (page: Page, file: string) =>
  page.evaluate((place) => vexa.readFile(place, { generation: 0, listed: {} }).then(({ length }) => (length > 0 ? 'read' : 'empty'), String), file)
const newPage = (fragment: string, but: readonly Page[]) =>
  eventually('a window', () => program.browser.contexts()[0]?.pages().find((page) => page.url().endsWith(fragment) && !but.includes(page)))

beforeAll(async () => {
  root = await realpath(await mkdtemp(path.join(tmpdir(), 'orvelle-access-')))
  for (const folder of ['a', 'b']) await writeDicomFiles(at(folder), makeSeries({ slices: 2 }))
  await symlink(at('b'), at('a/out'), 'junction')
  program = await startProgram({ path: at('a') })
  await spawnProgram({ path: at('b'), userData: program.userData }).ended()
  second = await newPage('/index.html', [program.page])
  // Each page first opens what the program was started with. That would cancel a scan of the test.
  for (const page of [program.page, second]) await page.getByRole('slider', { name: 'Slice scroller' }).waitFor()
})

afterAll(async () => {
  await program?.close()
  await rm(root, { recursive: true, force: true })
})

const DENIED = 'Error: PATH_NOT_GRANTED'

it('lets each window read what it has open, and nothing beside it', async () => {
  expect(await scan(program.page, at('a'))).toBe(2)
  expect(await scan(second, at('b'))).toBe(2)
  expect(await read(program.page, at('a/IM1'))).toBe('read')
  for (const file of ['b/IM1', 'a/out/IM1', 'a/../b/IM1']) expect(await read(program.page, `${root}/${file}`), file).toBe(DENIED)
  expect(await program.page.evaluate(() => vexa.scanFolder('/etc').catch(String))).toBe(DENIED)
  expect(await program.page.evaluate(() => vexa.grantDroppedFiles([new File(['x'], '/etc/passwd')]))).toEqual([])

  expect(await scan(program.page, at('b'))).toBe(2)
  expect(await read(program.page, at('a/IM1'))).toBe(DENIED)
})

it('gives an advanced window its parent’s view of the files, and clears both', async () => {
  const answer = await program.page.evaluate(async (filePath) => {
    vexa.onAdvancedWindowClosed(() => (document.title = 'alone'))
    return vexa.openMprWindow({ kind: 'mpr', seriesInstanceUID: '1.2', modality: 'CT', instances: [{ filePath, hasPixelData: true }] })
  }, at('b/IM1'))
  expect(answer).toEqual({ ok: true })
  const mpr = await newPage('#/mpr', [])
  const hasSession = () => mpr.waitForFunction(() => vexa.getPendingAdvancedSession()?.seriesInstanceUID === '1.2')
  await hasSession()
  await Promise.all([mpr.waitForEvent('load'), mpr.evaluate(() => location.reload())])
  await hasSession()
  await mpr.waitForFunction(() => document.title === 'MPR — Orvelle')
  expect([await read(mpr, at('b/IM1')), await read(mpr, at('a/IM1'))]).toEqual(['read', DENIED])

  const cleared = second.evaluate(() => new Promise<string>((resolve) => vexa.onLocalDataCleared(() => resolve('cleared'))))
  expect(await program.page.evaluate(() => vexa.library.clearLocalData())).toEqual({ ok: true })
  expect(await cleared).toBe('cleared')
  await program.page.waitForFunction(() => document.title === 'alone')
  await eventually('the window to close', () => mpr.isClosed())
  expect([await read(program.page, at('b/IM1')), await read(second, at('b/IM1'))]).toEqual([DENIED, DENIED])
})
