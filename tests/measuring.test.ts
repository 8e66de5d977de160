/** Measurements drawn with the mouse have to agree with what anybody can work out from the file, however it is looked at. */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import type { Page } from 'playwright-core'
import { build } from 'vite'
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { makeDicom } from './dicom/make-dicom.ts'
import { writeFiles } from './dicom/write-files.ts'
import type { ImagingPage } from './imaging-page/page.ts'
import { startPlainBrowser } from './plain-browser.ts'

declare global {
  // oxlint-disable-next-line no-var
  var imaging: ImagingPage
}

const [COLUMNS, ROWS] = [64, 40]
/** From row to row, from column to column. */
const [ROW_MM, COLUMN_MM] = [0.8, 0.5]
const stored = (column: number, row: number) => 1000 + column * column + 7 * row
const hounsfield = (column: number, row: number) => stored(column, row) - 1024

/** The imaging toolkit takes presses that follow each other faster for a double click. */
const APART_MS = 450

let folder: string
let browser: Awaited<ReturnType<typeof startPlainBrowser>>
let page: Page

beforeAll(async () => {
  folder = await mkdtemp(path.join(tmpdir(), 'orvelle-measuring-'))
  const root = path.join(import.meta.dirname, 'imaging-page')
  const pagesFolder = path.join(folder, 'pages')
  await build({ root, configFile: path.join(root, '../../vite.config.ts'), logLevel: 'error', build: { outDir: pagesFolder, minify: false } })
  const attributes = {
    Rows: ROWS, Columns: COLUMNS, PixelSpacing: [ROW_MM, COLUMN_MM], RescaleSlope: 1, RescaleIntercept: -1024,
    ImagePositionPatient: [-90, 40, 300], ImageOrientationPatient: [0, 1, 0, 0, 0, -1],
  }
  await writeFiles(folder, { slice: makeDicom(attributes, { pixel: stored }) })
  browser = await startPlainBrowser({ pagesFolder })
  page = browser.page
  await page.setViewportSize({ width: 1000, height: 900 })
  await page.waitForFunction(() => 'imaging' in globalThis)
  await page.evaluate(async (file) => {
    await imaging.show([file], 900, 800)
    imaging.attachViewportTools('cell')
  }, path.join(folder, 'slice'))
}, 120_000)

afterAll(async () => {
  await browser?.close()
  await rm(folder, { recursive: true, force: true })
})

beforeEach(() => page.evaluate(() => imaging.tools.clearDrawings('cell', Object.keys(imaging.tools.TOOLS) as never)))

type Pixel = readonly [column: number, row: number]

const moveTo = async (pixel: Pixel) => {
  const [x, y] = await page.evaluate((pixel) => {
    const { left, top } = document.querySelector('canvas')!.getBoundingClientRect()
    const [x, y] = imaging.cellView('cell')!.placeOfPixel(...pixel)!
    return [x + left, y + top] as const
  }, pixel)
  await page.mouse.move(x, y, { steps: 2 })
}

/** A drag from the first to the second pixel, and a click on each other one. Answers the lines beside what is drawn. */
async function draw(tool: 'length' | 'angle' | 'rect' | 'ellipse' | 'probe', from: Pixel, to: Pixel, ...more: readonly Pixel[]): Promise<readonly string[]> {
  await page.evaluate((tool) => imaging.tools.setPrimaryTool(tool, 'cell'), tool)
  await moveTo(from)
  await page.mouse.down()
  await moveTo(to)
  await page.mouse.up()
  for (const pixel of more) {
    await page.waitForTimeout(APART_MS)
    await moveTo(pixel)
    await page.mouse.down()
    await page.mouse.up()
  }
  await page.waitForTimeout(APART_MS)
  return page.locator('.svg-layer tspan').allTextContents()
}

const numbersIn = (text: string | undefined) => (text?.match(/-?\d+(\.\d+)?/g) ?? []).map(Number)

/** Of the pixels whose centres lie in the region. */
function valuesWhere(isInside: (column: number, row: number) => boolean) {
  const values: number[] = []
  for (let row = 0; row < ROWS; row++) {
    for (let column = 0; column < COLUMNS; column++) if (isInside(column + 0.5, row + 0.5)) values.push(hounsfield(column, row))
  }
  const mean = values.reduce((sum, value) => sum + value) / values.length
  const deviation = Math.sqrt(values.reduce((sum, value) => sum + (value - mean) ** 2, 0) / values.length)
  return { mean, deviation, min: Math.min(...values), max: Math.max(...values) }
}

it.each([
  ['upright', {}],
  ['zoomed and moved', { zoom: 1.2, centre: [1, -1] }],
  ['rotated', { rotation: 90 }],
  ['mirrored', { mirrored: true }],
  ['rotated and mirrored', { rotation: 270, mirrored: true, zoom: 1.2 }],
] as const)('measures an image that is %s', async (_, presentation) => {
  await page.evaluate(async (presentation) => {
    const view = imaging.cellView('cell')!
    view.present({ ...imaging.WHOLE_IMAGE, rotation: 0, mirrored: false, ...presentation } as never)
    await view.draw()
  }, presentation)

  const half = Math.max(ROW_MM, COLUMN_MM) / 2
  const [length] = numbersIn((await draw('length', [12, 8], [42, 28]))[0])
  expect(Math.abs(length! - Math.hypot(30 * COLUMN_MM, 20 * ROW_MM))).toBeLessThan(half)
  const [, angleText] = await draw('angle', [20, 32], [44, 32], [54, 20])
  // 180 degrees less the slope of the second side, in millimetres and not in pixels.
  expect(Math.abs(numbersIn(angleText)[0]! - (180 - (Math.atan2(12 * ROW_MM, 10 * COLUMN_MM) * 180) / Math.PI))).toBeLessThan(2)

  await page.evaluate(() => imaging.tools.clearDrawings('cell', ['length', 'angle']))
  const rectangle = await draw('rect', [14, 6], [34, 26])
  const inRectangle = valuesWhere((column, row) => column > 14 && column < 34 && row > 6 && row < 26)
  expect(rectangle).toEqual([
    `Mean: ${inRectangle.mean.toFixed(1)} HU`, expect.stringMatching(/^Area: 1[56]\d mm²$/), `SD: ${inRectangle.deviation.toFixed(1)} HU`,
    `Min/Max: ${inRectangle.min} / ${inRectangle.max} HU`,
  ])

  await page.evaluate(() => imaging.tools.clearDrawings('cell', ['rect']))
  // From the middle outwards.
  const ellipse = await draw('ellipse', [32, 18], [42, 26])
  const inEllipse = valuesWhere((column, row) => ((column - 32) / 10) ** 2 + ((row - 18) / 8) ** 2 <= 1)
  expect(Math.abs(numbersIn(ellipse[0])[0]! - inEllipse.mean)).toBeLessThan(3)
  expect(Math.abs(numbersIn(ellipse[1])[0]! - Math.PI * 10 * COLUMN_MM * 8 * ROW_MM)).toBeLessThan(5)

  const probe = await draw('probe', [8.5, 30.5], [8.5, 30.5])
  expect(probe.at(-1)).toBe(`HU: ${hounsfield(8, 30)} (8, 30)`)
})
