/** Presentation states and key images from other programs: their window and orientation, their marks, and the images that they name. */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { completeAttributes, makeDicom } from './dicom/make-dicom.ts'
import { marks, presentationState, shape, textAt, window } from './dicom/make-presentation.ts'
import { report, reportItem } from './dicom/make-report.ts'
import { makeSeries } from './dicom/make-series.ts'
import { writeDicomFiles, writeFiles } from './dicom/write-files.ts'
import { pauseIn, tapKey } from './open-series.ts'
import { countRecoveries, crashGraphics, eventually, startProgram, type RunningProgram } from './start-program.ts'

const SIDE = 32
const UNSAFE = Array.from({ length: 30 }, () => 'Unsafe, since the table moved.').join(' ')

let folder: string
let program: RunningProgram
let page: Page

const cell = (number = 1) => page.getByRole('region', { name: `Viewport ${number}` })
const layout = (name: string) => page.getByRole('toolbar').getByRole('button', { name }).click()
const box = () => page.getByLabel('Show saved marks (presentation state)')

/** The greys in the middle of the image's four quarters, from left to right and from top to bottom. */
const greys = (number: number) =>
  cell(number).locator('.ov-stack-viewport canvas').evaluate((canvas: HTMLCanvasElement) => {
    const quarter = Math.min(canvas.width, canvas.height) / 4
    return [[-1, -1], [1, -1], [-1, 1], [1, 1]].map(
      ([x, y]) => canvas.getContext('2d')!.getImageData(canvas.width / 2 + x! * quarter, canvas.height / 2 + y! * quarter, 1, 1).data[0]!,
    )
  })
/** How the page says that the image is turned. */
const orientation = () => cell().locator('.ov-stack-viewport').evaluate(({ dataset }: HTMLElement) => [dataset.presentationRotation, dataset.presentationFlip])
const shows = (wanted: readonly number[], number = 1) =>
  eventually(`the greys ${wanted.join()}`, async () => (await greys(number)).every((grey, at) => Math.abs(grey - wanted[at]!) <= 3))

/**
 * The quarters have the values 10, 20, 30 and 40. The image's own window reaches from 0 to 100, the saved one from 0 to 50.
 * The saved state also rotates the image clockwise and then mirrors it.
 */
const OWN = [26, 51, 77, 102]
const SAVED = [51, 153, 102, 204]

async function scroll(slices: number, number = 1): Promise<void> {
  await cell(number).locator('.ov-stack-viewport').hover()
  for (let step = 0; step < Math.abs(slices); step++) await page.mouse.wheel(0, Math.sign(slices) * 100)
}

beforeAll(async () => {
  folder = await mkdtemp(path.join(tmpdir(), 'orvelle-saved-'))
  const head = { Rows: SIDE, Columns: SIDE, WindowCenter: 50, WindowWidth: 100, SeriesDescription: 'Head' }
  const images = makeSeries({ slices: 40 }, head).map(completeAttributes)
  const [, second, , , fifth, , , , ninth, tenth] = images as { SeriesInstanceUID: string; SOPInstanceUID: string }[]
  const keyObject = { SOPClassUID: '1.2.840.10008.5.1.4.1.1.88.59', Modality: 'KO', SeriesNumber: 9 }
  const unsafe = { '00080100:SH': '113037', '00080102:SH': 'DCM', '00080104:LO': UNSAFE }
  const keyImages = [fifth!, { SOPInstanceUID: '1.2.3' }, second!].map(({ SOPInstanceUID }) =>
    reportItem('IMAGE', undefined, { ReferencedSOPSequence: [{ ReferencedSOPInstanceUID: SOPInstanceUID }] }),
  )
  await writeDicomFiles(folder, images, { pixel: (x, y) => 10 + 10 * Number(x >= SIDE / 2) + 20 * Number(y >= SIDE / 2) })
  const overlay = { '60000010:US': 2, '60000011:US': 8, '60000050:SS': [10, 20], '60003000:OW': Uint8Array.of(0b10000001, 1) }
  const saved = { ...window(25, 50), '00700041:CS': 'Y', '00700042:US': 90, '00700080:CS': 'REVIEWED', ...marks([shape('CIRCLE', [8, 8, 8, 12])], [textAt('Focus of 16 mm', [16, 16])]) }
  await writeFiles(folder, {
    film: makeDicom({ ...head, SeriesNumber: 2, SeriesDescription: 'Film', ...overlay }),
    PR: makeDicom(presentationState([second!], { SeriesNumber: 8, ...saved })),
    PR2: makeDicom(presentationState([tenth!], { SeriesNumber: 8, ...window(50, 20) })),
    PR3: makeDicom(presentationState([ninth!, tenth!], { SeriesNumber: 8, ...window(25, 50) })),
    KO: makeDicom(report('Of interest', keyImages, keyObject)),
    KO2: makeDicom(report('', keyImages.slice(2), { ...keyObject, ConceptNameCodeSequence: [unsafe] })),
  })
  program = await startProgram({ path: folder })
  page = program.page
  await page.getByText('Patients: 1').waitFor()
  await page.getByText(/^#1 /).click()
  await page.getByRole('button', { name: 'Show details panel' }).click()
})

afterAll(async () => {
  await program?.close()
  await rm(folder, { recursive: true, force: true })
})

const row = (name: RegExp) => page.getByRole('treeitem', { name })
const slice = (number: number, at = 1) => cell(at).getByText(`Slice ${number} / 40`).waitFor()

beforeEach(async () => {
  await layout('Single viewport')
  await page.getByRole('slider', { name: 'Slice scroller' }).press('Home')
  await slice(1)
  await shows(OWN)
})

it('shows an image as it was saved, and the next one as the user had it', async () => {
  expect(await box().isDisabled()).toBe(true)
  await page.getByText('No saved marks for this image.').waitFor()
  await scroll(1)
  await cell().getByRole('img', { name: 'Saved marks available (see Details)' }).waitFor()
  await box().check()
  await shows(SAVED)
  await cell().getByText('WL: 25 · WW: 50').waitFor()
  expect([await cell().locator('.presentation-marks-layer circle').count(), await orientation()]).toEqual([1, ['90', '1']])
  await scroll(1)
  await shows(OWN)
  expect([await cell().locator('.presentation-marks-layer circle').count(), await orientation()]).toEqual([0, ['0', '0']])
  await page.getByText('No saved marks for this image.').waitFor()
  await scroll(-1)
  await slice(2)
  await shows(OWN)
  expect(await box().isChecked()).toBe(false)
})

it('stays with the file that the user has switched on, also where another one comes first', async () => {
  await scroll(8)
  await slice(9)
  await box().check()
  await cell().getByText('WL: 25 · WW: 50').waitFor()
  await scroll(1)
  await slice(10)
  await cell().getByText('WL: 25 · WW: 50').waitFor()
  await page.getByRole('combobox', { name: 'Saved presentation' }).click()
  await page.getByRole('option', { name: 'Presentation 1' }).click()
  await cell().getByText('WL: 50 · WW: 20').waitFor()
  await scroll(-1)
  await slice(9)
  await cell().getByText('WL: 25 · WW: 50').waitFor()
  await box().uncheck()
})

it('keeps the look that the user has chosen while another cell is active, and while there is no cell at all', async () => {
  await layout('Two viewports side by side')
  await cell(2).click()
  await row(/Head/).click()
  await slice(1, 2)
  await scroll(1, 2)
  await box().check()
  await shows(SAVED, 2)
  await cell().click({ position: { x: 5, y: 5 } })
  await shows(OWN, 2)
  await cell(2).click({ position: { x: 5, y: 5 } })
  await box().check()
  await shows(SAVED, 2)
  await layout('Single viewport')
  await shows(SAVED)
  await layout('Two viewports side by side')
  await cell().click({ position: { x: 5, y: 5 } })
  await layout('Single viewport')
  await shows(OWN)
  await layout('Two viewports side by side')
  await slice(2, 2)
  await shows(OWN, 2)
})

it('leads to the images that were picked out, and to no others', async () => {
  await page.getByText('Key images (3)').click()
  expect(await page.getByRole('treeitem', { level: 4 }).allInnerTexts()).toEqual([
    'Head · slice 5 · Of interest', `Head · slice 2 · ${UNSAFE}`, 'No such image in this study',
  ])
  await page.getByRole('img', { name: 'Key images: 1' }).waitFor()
  await row(/slice 5/).click()
  await slice(5)
  await cell().getByText('Key image', { exact: true }).waitFor()
  await tapKey(page, 'ArrowDown')
  await cell().getByText('Key image', { exact: true }).waitFor({ state: 'detached' })
  // A click on a key image also works while the cell shows a plane that was not acquired.
  await cell().getByRole('radio', { name: 'Sagittal' }).click()
  await cell().getByText('Slice 17 / 32').waitFor()
  await row(/slice 2/).click()
  await slice(2)
  await shows(OWN)
  // What is wrong with an image can be read in the smallest cell, where a long text is cut and the tooltip has the rest.
  await layout('Three')
  const warning = cell().getByText(UNSAFE, { exact: true })
  await warning.hover()
  await page.getByRole('tooltip').getByText(UNSAFE, { exact: true }).waitFor()
  expect((await warning.boundingBox())!.height).toBeLessThan(60)
  await layout('Single viewport')
  // The details have made room for three cells.
  await page.getByRole('button', { name: 'Show details panel' }).click()
  // It also works while the cells pause for another window.
  const opened = page.context().waitForEvent('page')
  await page.getByRole('button', { name: /^Open MPR/ }).click()
  const planes = await opened
  await cell().waitFor({ state: 'detached' })
  await row(/slice 5/).click()
  const width = page.getByLabel('WW', { exact: true })
  await width.fill('200.5')
  await width.press('Enter')
  await planes.close()
  await slice(5)
  await cell().getByText('WL: 50 · WW: 200.5').waitFor()
  await width.fill('100')
  await width.press('Enter')
})

it('writes no figure on saved words, and says that a copy lacks them', async () => {
  await scroll(1)
  await box().check()
  // They are drawn anew with the image, and have no place in between.
  const words = await eventually('the place of the words', async () => (await cell().locator('.presentation-marks-layer text').boundingBox()) ?? undefined)
  await cell().getByRole('button', { name: 'Measure', exact: true }).click()
  await cell().getByRole('button', { name: 'Length' }).click()
  await page.keyboard.press('Escape')
  // The figure of a line stands at its right end if it can.
  await page.mouse.move(words.x - 80, words.y + words.height / 2)
  await page.mouse.down()
  await page.mouse.move(words.x - 8, words.y + words.height / 2, { steps: 4 })
  await page.mouse.up()
  // It is written anew once the button is up.
  await pauseIn(page, 0)
  const figure = (await cell().locator('.svg-layer text').filter({ hasText: 'mm' }).boundingBox())!
  expect(figure.x + figure.width < words.x || figure.y + figure.height < words.y || figure.y > words.y + words.height).toBe(true)
  await page.keyboard.press('Control+Shift+C')
  await page.getByText('Arrows and words are left out of it.').waitFor()
  await page.getByRole('button', { name: 'OK' }).click()
})

it('lays what the file draws over its image on its pixels, however that is turned, also after the graphics were lost', async () => {
  /** Columns and rows at which something is drawn, on the image as it stands on the screen. */
  const points = () =>
    cell().locator('.dicom-file-overlay-canvas').evaluate((canvas: HTMLCanvasElement, side) => {
      const step = Math.min(canvas.width, canvas.height) / side
      const isSet = (column: number, row: number) => {
        const [x, y] = [column, row].map((at) => (at + 0.5 - side / 2) * step) as [number, number]
        return canvas.getContext('2d')!.getImageData(canvas.width / 2 + x, canvas.height / 2 + y, 1, 1).data[3]! > 0
      }
      const places = Array.from({ length: side * side }, (_, at) => [at % side, Math.floor(at / side)] as const)
      return places.filter((place) => isSet(...place)).join(' ')
    }, SIDE)
  const arePoints = (wanted: string) => eventually(`points at ${wanted}`, async () => (await points()) === wanted)
  await row(/Film/).click()
  await arePoints('19,9 26,9 19,10')
  await cell().getByRole('button', { name: 'Image', exact: true }).click()
  await page.getByRole('button', { name: /Rotate 90/ }).click()
  await arePoints('21,19 22,19 22,26')
  await crashGraphics(program)
  await eventually('the recovery', () => countRecoveries(program) > 0)
  await arePoints('21,19 22,19 22,26')
  await page.getByLabel('Scanner graphic layer (DICOM 60xx)').uncheck()
  expect(await cell().locator('.dicom-file-overlay-canvas').count()).toBe(0)
})
