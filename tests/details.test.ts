/** The panel beside the images describes the active cell, and what the user changes there applies to that cell. */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { makeDicom } from './dicom/make-dicom.ts'
import { makeSeries } from './dicom/make-series.ts'
import { writeDicomFiles, writeFiles } from './dicom/write-files.ts'
import { eventually, startProgram, type RunningProgram } from './start-program.ts'

/**
 * Three tests share one running program, its page and one temporary folder of image files, all set
 * up before the first test and taken down after the last. Each test works through the details
 * panel and then checks the panel, the series list or the image itself. They must run in order,
 * because each starts with the series that the one before it left open: the second and third rely
 * on Chest being shown again.
 */
let folder: string
let program: RunningProgram
let page: Page

/**
 * The locators are functions because the page is assigned only in beforeAll.
 */
const panel = () => page.getByRole('complementary', { name: 'Details' })
/**
 * Without exact, a label that merely contains the name would match too.
 */
const field = (name: string) => panel().getByLabel(name, { exact: true })
/** How long a millimetre is on the screen by the scale bar. */
const scalePx = () => page.locator('.svg-layer text').filter({ hasText: /^\d+ [cm]m$/ }).evaluate((label) => {
  const [length, unit] = label.textContent!.split(' ')
  // The bar is the element just before its label. A bar 100 wide labelled "5 cm" gives 100 / (5 *
  // 10) = 2 for each millimetre.
  return (label.previousElementSibling as SVGPathElement).getBBox().width / (Number(length) * (unit === 'cm' ? 10 : 1))
})
/**
 * Serves as an assertion: the wait fails the test if the text doesn't become visible in time.
 */
const says = (text: string) => panel().getByText(text, { exact: true }).waitFor()

beforeAll(async () => {
  folder = await mkdtemp(path.join(tmpdir(), 'orvelle-details-'))
  const shape = { Rows: 64, Columns: 64, WindowCenter: 40.5, WindowWidth: 400 }
  await writeDicomFiles(path.join(folder, 'CT'), makeSeries({ slices: 5 }, { ...shape, SeriesDescription: 'Chest' }))
  // The undefined PixelSpacing overrides the default of makeDicom, so the element is missing from
  // the film. The broken file announces a compressed frame but holds 3000 zero bytes.
  await writeFiles(folder, {
    film: makeDicom({ ...shape, Modality: 'US', SeriesNumber: 2, SeriesDescription: 'Film', PixelSpacing: undefined }),
    broken: makeDicom({ ...shape, SeriesNumber: 3, SeriesDescription: 'Broken' }, { transferSyntax: '1.2.840.10008.1.2.4.50', frames: [[new Uint8Array(3000)]] }),
  })
  program = await startProgram({ path: folder })
  page = program.page
  await page.setViewportSize({ width: 1280, height: 1100 })
  await page.getByText('Patients: 1').waitFor()
  await page.getByText('#1 Chest').click()
  await page.getByRole('button', { name: 'Show details panel' }).click()
})

afterAll(async () => {
  // The program is undefined if the setup failed before it started, and the folder must still be
  // removed then.
  await program?.close()
  await rm(folder, { recursive: true, force: true })
})

it('sets the window in exact numbers and keeps it where they are none', async () => {
  await says('Chest #1')
  await says('1 / 5')
  // The image is 64 mm wide and high, and fills the cell in one direction.
  await expect.poll(async () => {
    // The shorter side limits the fit: a cell of 640 by 800 shows 640 / 64 = 10 pixels for each
    // millimetre. Polling gives the layout time to settle.
    const { width, height } = (await page.locator('.ov-stack-viewport').boundingBox())!
    return (await scalePx()) - Math.min(width, height) / 64
  }).toBeCloseTo(0, 1)
  // The image has had this window all along, though in rounded numbers.
  await field('WL').fill('40.5')
  await field('WL').press('Enter')
  await says('WL 40.5 · WW 400')
  await field('WL').fill('-600')
  await field('WL').press('Enter')
  await field('WW').fill('1500')
  // Leaving the field applies the number just as Enter does.
  await page.keyboard.press('Tab')
  await says('WL -600 · WW 1500')
  // 1e999 is written like a number but overflows to Infinity, and a width of 0 is the first value
  // below the allowed range.
  for (const [name, text, refusal] of [
    ['WL', '1e999', 'Enter a valid window level (WL).'],
    ['WW', '0', 'Window width (WW) must be greater than 0.'],
  ] as const) {
    await field(name).fill(text)
    await field(name).press('Enter')
    await says(refusal)
  }
  // After a refusal the fields show the last accepted numbers again, not the refused text.
  expect([await field('WL').inputValue(), await field('WW').inputValue()]).toEqual(['-600', '1500'])
  await field('WL').fill('')
  await field('WL').press('Enter')
  await page.getByText('WL: 0 · WW: 1500').waitFor()
})

it('shows no window for a series without an image, and marks it in the list although all its files were read', async () => {
  const row = page.getByRole('treeitem', { name: '#3 Broken' })
  await row.click()
  await row.getByText('1 slice could not be read').waitFor()
  await expect.poll(async () => [await field('WL').inputValue(), await field('WW').isDisabled()]).toEqual(['', true])
  await page.getByText('#1 Chest').click()
  // Reopening the series starts from the window in its files, not from the 1500 set in the test
  // before.
  await expect.poll(() => field('WW').inputValue()).toBe('400')
})

it('calibrates a series whose pixels have no size, and no other', async () => {
  // count() doesn't wait, so this needs Chest to be on display already.
  expect(await panel().getByText('Manual calibration').count()).toBe(0)
  await page.getByText('#2 Film').click()
  await says('No pixel spacing in this series — bar is hidden.')
  await page.getByRole('button', { name: 'Measure', exact: true }).click()
  await page.getByRole('button', { name: 'Length' }).click()
  const warning = page.getByText('Measurement may be unreliable')
  await warning.waitFor()
  // This cell is too narrow to show that corner.
  const inPixels = page.getByText('Uncalibrated — measurements are in pixels')
  await inPixels.waitFor({ state: 'attached' })
  await panel().getByRole('button', { name: 'Calibrate…' }).click()
  await says('Draw calibration line…')
  // Escape gives up the drawing, after which the button must be able to start it again.
  await page.keyboard.press('Escape')
  await panel().getByRole('button', { name: 'Calibrate…' }).click()
  await says('Draw calibration line…')
  const { x, y, width, height } = (await page.locator('.ov-stack-viewport').boundingBox())!
  await page.mouse.move(x + width / 3, y + height / 2)
  await page.mouse.down()
  // The line runs from a third to half of the width, so it is a sixth of the width long. The steps
  // make it a drag with moves in between.
  await page.mouse.move(x + width / 2, y + height / 2, { steps: 4 })
  await page.mouse.up()
  // A decimal comma is accepted: this means 12.5 mm.
  await page.getByLabel('Real length (mm)').fill('12,5')
  await page.keyboard.press('Enter')
  await says('This image is calibrated: lengths and areas show mm (†).')
  await warning.waitFor({ state: 'detached' })
  await inPixels.waitFor({ state: 'detached' })
  // In a cell 600 pixels wide the line has 100 pixels, and 100 / 12.5 gives 8 pixels for each
  // millimetre.
  expect(await scalePx()).toBeCloseTo(width / 6 / 12.5, 1)
  await panel().getByRole('button', { name: 'Reset calibration' }).click()
  await eventually('the way to calibrate anew', () => panel().getByRole('button', { name: 'Calibrate…' }).isVisible())
  await inPixels.waitFor({ state: 'attached' })
})
