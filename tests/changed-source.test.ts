/**
 * The files of an open folder go, as when a stick is pulled out, and then another patient's take their place: none of these may
 * pass for the first one's.
 */
import { rename } from 'node:fs/promises'
import path from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { makeDicom, type Attributes } from './dicom/make-dicom.ts'
import { makePhantom } from './dicom/make-phantom.ts'
import { makeSeries } from './dicom/make-series.ts'
import { report, reportText } from './dicom/make-report.ts'
import { writeFiles } from './dicom/write-files.ts'
import { chooseSeries, openWindow } from './open-series.ts'
import { eventually, startProgram, type RunningProgram } from './start-program.ts'

/** So many that the program keeps no others in memory. */
const FIRST_SERIES = 1900
const CHANGED = 'The disc, drive or folder has changed since it was opened.'
const REPLACED = 'Another file has taken the place of this one'

/**
 * The list may make a picture of a series while the scan has found only its first files. These stay in memory, and a cell that opens with
 * one of them rightly shows it. So they hold the last slices.
 */
const BACKWARD = ['Knee', 'Foot']

const patient = (name: string, study: string, grey: number) => {
  const common: Attributes = { PatientName: name, PatientID: name, StudyInstanceUID: study }
  const many = makeSeries({ slices: FIRST_SERIES }, { ...common, SeriesDescription: 'Many' }).map((image, index) => [`first/${index}`, makeDicom(image)] as const)
  const image = { ...common, Rows: 32, Columns: 32, PixelSpacing: [2, 2], WindowCenter: 100, WindowWidth: 200 } as const
  const series = ['Head', 'Neck', 'Chest', 'Pelvis', 'Knee', 'Foot'].flatMap((part, index) => {
    const files = makePhantom({ name: part, number: index + 2, slices: 40, sliceMm: 2, image }, () => grey)
    return BACKWARD.includes(part) ? files.map(([name], at) => [name, files.at(-1 - at)![1]] as const) : files
  })
  const letter = makeDicom({ ...report(`Letter on ${name}`, [reportText('Summary', 'Normal')]), ...common, SeriesNumber: 0, SeriesDescription: 'Letter' })
  return Object.fromEntries([...many, ...[...series, ['Letter', letter] as const].map(([file, content]) => [`later/${file}`, content] as const)])
}
const JANE = patient('Doe^Jane', '1.2.3', 150)
const JOHN = patient('Roe^John', '1.2.4', 50)
/** These files are still being copied when the folder is opened. Of the last one not even the header is there. */
const LATE = 'later/Pelvis40'
const LATE_ON_SCREEN = 'later/Head40'
const LATE_BESIDE_IT = 'later/Head39'
const HEADLESS = 'later/Letter'

let program: RunningProgram
let page: Page
const cut = (file: string, end: number) => ({ [file]: JANE[file]!.subarray(0, end) })
/** The list counts the slices that are loaded in the same way. */
const onSlice = (slice: number) => page.getByRole('region', { name: 'Viewport' }).getByText(`${slice} / 40`, { exact: true })
const lay = (files: Record<string, Uint8Array>) => writeFiles(path.join(program.userData, 'study'), files)

beforeAll(async () => {
  program = await startProgram({ files: { ...JANE, ...cut(LATE, -500), ...cut(LATE_ON_SCREEN, -500), ...cut(LATE_BESIDE_IT, -500), ...cut(HEADLESS, 300) } })
  page = program.page
  await page.getByText('Images: 2,140').waitFor()
  // It has filled the memory by then, so that no other series is read ahead.
  await page.getByRole('treeitem', { name: /Many/ }).getByRole('status', { name: 'All slices loaded' }).waitFor()
  await chooseSeries(page, 'Head')
  await onSlice(1).waitFor()
})

afterAll(() => program?.close())

it('shows an image that was still being copied while its user only watches', async () => {
  await page.getByText(/^2 of 40 images .* failed to load/).waitFor()
  await lay({ [LATE_BESIDE_IT]: JANE[LATE_BESIDE_IT]! })
  await page.getByText(/^1 of 40 images .* failed to load/).waitFor()
})

it('does not call an image missing that is on screen', async () => {
  const missing = page.getByText(/^1 of 40 images .* failed to load/)
  await missing.waitFor()
  await lay({ [LATE_ON_SCREEN]: JANE[LATE_ON_SCREEN]! })
  await page.keyboard.press('End')
  await onSlice(40).waitFor()
  await missing.waitFor({ state: 'detached' })
  await page.keyboard.press('Home')
})

it('lists a file whose header arrived after the scan, and moves no series under the pointer', async () => {
  const missing = page.getByText('1 file is not in the list')
  await missing.waitFor()
  const series = page.getByRole('treeitem', { level: 3 })
  const listed = async () => (await series.allTextContents()).map((text) => /^#\d/.exec(text)?.[0])
  const head = page.getByRole('treeitem', { name: '#2 Head' })
  const picture = head.locator('canvas')
  await picture.hover()
  const place = await head.boundingBox()
  await lay({ [HEADLESS]: JANE[HEADLESS]! })
  await page.evaluate(() => dispatchEvent(new Event('focus')))
  await page.getByText('#0 Letter').waitFor()
  await missing.waitFor({ state: 'detached' })
  expect([await head.boundingBox(), await listed()]).toEqual([place, ['#1', '#2', '#3', '#4', '#5', '#6', '#7', '#0']])
  // A new picture may take the place of the one beneath the pointer just before that leaves.
  await picture.evaluate((old) => old.replaceWith(old.cloneNode()))
  await page.mouse.move(900, 400)
  await expect.poll(listed).toEqual(['#0', '#1', '#2', '#3', '#4', '#5', '#6', '#7'])
})

it('takes the message back once all is there again, and shows the images that were missing or still being copied', async () => {
  const folder = path.join(program.userData, 'study')
  await rename(folder, `${folder} elsewhere`)
  await page.getByText('#5 Pelvis').click()
  const message = page.getByText('The disc, drive or folder is no longer there')
  await message.waitFor()
  const missing = page.getByText(/failed to load/i)
  await missing.first().waitFor()
  await rename(`${folder} elsewhere`, folder)
  await message.waitFor({ state: 'detached' })
  await page.getByText(/^1 of 40 images .* failed to load/).waitFor()

  await lay({ [LATE]: JANE[LATE]! })
  await page.evaluate(() => dispatchEvent(new Event('focus')))
  await eventually('the last image', async () => (await missing.count()) === 0)
  await chooseSeries(page, 'Head')
})

it('says that all is gone, but not again to whoever has closed the message', async () => {
  const folder = path.join(program.userData, 'study')
  await rename(folder, `${folder} elsewhere`)
  const message = page.getByText('The disc, drive or folder is no longer there')
  await page.getByText('#4 Chest').click()
  await message.waitFor()
  await page.getByRole('button', { name: 'OK' }).click()
  await page.getByText('#3 Neck').click()
  await page.getByText('CT · Neck').first().waitFor()
  await page.getByText(/failed to load/i).first().waitFor()
  expect(await message.count()).toBe(0)
  await rename(`${folder} elsewhere`, folder)
  await chooseSeries(page, 'Head')
})

it('says so in place of the images, the report and the volume of somebody else', async () => {
  await lay(JOHN)
  // None of these images have been read before, so none are still in memory.
  await page.getByText('#6 Knee').click()
  await page.getByRole('alert').filter({ hasText: REPLACED }).waitFor()
  await page.getByText(CHANGED).waitFor()
  await page.getByText('#0 Letter').click()
  await page.getByRole('alert').filter({ hasText: REPLACED }).waitFor()
  expect(await page.getByText('Letter on').count()).toBe(0)

  await page.getByText('#7 Foot').click()
  await page.getByRole('alert').filter({ hasText: REPLACED }).waitFor()
  const mpr = await openWindow(page.getByRole('button', { name: /^Open MPR/ }))
  await mpr.getByRole('alert').filter({ hasText: CHANGED }).waitFor()
  await mpr.getByRole('button', { name: 'Exit MPR' }).click()
})

it('exports nothing of them', async () => {
  await page.getByRole('alert').filter({ hasText: REPLACED }).waitFor()
  await page.getByRole('button', { name: 'Export', exact: true }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Export', exact: true }).click()
  await page.getByRole('alertdialog', { name: 'Export failed' }).getByText('Failed to load series').waitFor()
  // Nobody is asked where to save it.
  expect(program.output()).not.toContain('[dialog]')
  for (let dialogs = await page.getByRole('dialog').count(); dialogs > 0; dialogs = await page.getByRole('dialog').count()) await page.keyboard.press('Escape')
})

it('goes on as before once the first files are back', async () => {
  await lay(JANE)
  await page.getByRole('button', { name: 'Try again' }).click()
  await onSlice(1).waitFor()
  await chooseSeries(page, 'Knee')
  await onSlice(1).waitFor()
  await page.getByText('#0 Letter').click()
  await page.getByText('Letter on Doe^Jane').waitFor()
  expect(await page.getByText(CHANGED).count()).toBe(0)
})
