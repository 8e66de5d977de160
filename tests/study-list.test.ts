/** The study list with its thumbnails, and the history of opened folders. */
import { mkdtemp, rename, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { makeDicom, type Attributes } from './dicom/make-dicom.ts'
import { writeFiles } from './dicom/write-files.ts'
import { eventually, startProgram, type RunningProgram } from './start-program.ts'

const WINDOW = { WindowCenter: 100, WindowWidth: 200 }
const SERIES: Readonly<Record<string, Attributes>> = {
  Plain: WINDOW,
  Negative: { ...WINDOW, PhotometricInterpretation: 'MONOCHROME1' },
  Rescaled: { ...WINDOW, RescaleSlope: 2, RescaleIntercept: 20 },
  /** This file holds more bytes than its image has pixels. */
  Padded: { ...WINDOW, PixelData: new Uint8Array(Uint16Array.from({ length: 64 * 64 + 9 }, () => 40).buffer) },
}

let root: string
let folder: string
let program: RunningProgram
let page: Page

const row = (name: string) => page.getByRole('treeitem', { name })
/** The grey in the middle of the element's first picture, or undefined while there is none. */
const greyBelow = (selector: string) =>
  page.evaluate((found) => {
    const canvas = document.querySelector<HTMLCanvasElement>(`${found} canvas`)
    return canvas?.getContext('2d')?.getImageData(canvas.width / 2, canvas.height / 2, 1, 1).data[0]
  }, selector)

beforeAll(async () => {
  root = await mkdtemp(path.join(tmpdir(), '-orvelle-list-'))
  folder = path.join(root, 'exam')
  const files = Object.entries(SERIES).map(([name, attributes], index) => {
    const series = { SeriesNumber: index + 1, SeriesDescription: name, Rows: 64, Columns: 64 }
    return [name, makeDicom({ ...series, ...attributes }, { pixel: () => 40 })]
  })
  await writeFiles(folder, Object.fromEntries(files))
  // The program starts in the folder for temporary files, so that this name begins with a dash, like an option.
  program = await startProgram({ path: path.relative(tmpdir(), folder) })
  page = program.page
  await row('Rescaled').waitFor()
})

afterAll(async () => {
  await program?.close()
  await rm(root, { recursive: true, force: true })
})

it.each(Object.keys(SERIES))('pictures a series as its cell shows it: %s', async (name) => {
  await row(name).click()
  const selected = '[role="treeitem"][aria-selected="true"]'
  await page.locator(selected, { hasText: name }).waitFor()
  await page.getByRole('region', { name: 'Viewport 1' }).getByText(name).first().waitFor()
  const expected = { Plain: 51, Negative: 204, Rescaled: 127.5, Padded: 51 }[name]!
  const isNear = async (selector: string) => Math.abs(((await greyBelow(selector)) ?? -99) - expected) < 3
  await eventually('the picture', () => isNear(selected))
  await eventually('the image', () => isNear('.ov-stack-viewport'))
})

it('is walked through with the arrow keys, and chosen from with Enter', async () => {
  await row('Plain').focus()
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('Enter')
  await page.locator('[aria-selected="true"]', { hasText: 'Rescaled' }).waitFor()
  expect(await row('Rescaled').evaluate((element) => element === document.activeElement)).toBe(true)
})

it('says of a series that all its slices are loaded', async () => {
  await row('Plain').getByText('All slices loaded').waitFor()
})

it('opens a source again from the history, and keeps the study when that has gone', async () => {
  await page.getByRole('button', { name: 'Home' }).click()
  await page.getByRole('button', { name: 'History' }).click()
  const entry = page.getByRole('region', { name: 'Recent' }).getByRole('button', { name: 'exam' })
  await entry.press('Enter')
  await row('Plain').waitFor()
  expect(await page.evaluate(() => document.activeElement!.ariaLabel)).toBe('Studies')

  await rename(folder, `${folder} moved`)
  await page.getByRole('button', { name: 'History' }).click()
  await page.getByText('Unavailable').waitFor()
  await entry.click()
  await page.getByRole('alertdialog').getByText('The source was not found.').waitFor()
  await page.keyboard.press('Escape')
  await page.getByRole('button', { name: 'Studies', exact: true }).click()
  await row('Plain').waitFor()
})
