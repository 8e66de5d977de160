/** Objects other than images, opened from the study list: a document, an ECG, a report and a video. */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { CLIP } from './dicom/clip.ts'
import { makeDicom, type Attributes } from './dicom/make-dicom.ts'
import { ECG_CLASS, ecgGroup } from './dicom/make-ecg.ts'
import { makePdf } from './dicom/make-pdf.ts'
import { report, reportCode, reportItem, reportNumber, reportText } from './dicom/make-report.ts'
import { eventually, startProgram, type RunningProgram } from './start-program.ts'

/**
 * The index in this list is what `raw` gets below. The order runs backwards, so a viewer that
 * placed leads by position would put V5, at index 1, in the first column, where II belongs, and
 * the distances measured there would be 15 and 65 instead of 30 and 50.
 */
const LEADS = ['V6', 'V5', 'V4', 'V3', 'V2', 'V1', 'aVF', 'aVL', 'aVR', 'III', 'II', 'I'] as const

/**
 * Set once in `beforeAll` and shared by the tests, so each test starts from the screen the
 * previous one left and has to open its own series.
 */
let program: RunningProgram
let page: Page

const button = (name: string | RegExp) => page.getByRole('button', { name })
async function open(series: string): Promise<void> {
  await page.getByRole('treeitem', { name: series }).click()
}

beforeAll(async () => {
  const section = (name: string, below: readonly Attributes[]) => reportItem('CONTAINER', name, {}, below)
  // All other leads stay at zero. V5 is so high that it leaves its row, as large beats do.
  const millivolts: Readonly<Record<string, number>> = { II: 1, V2: 1, V5: 2.5 }
  // A raw value of 400 times the sensitivity of 2.5 gives 1000 for one millivolt, so V5 is stored
  // as 1000 and comes out at 2.5 mV.
  const ecg = ecgGroup({ leads: LEADS, hz: 100, samples: 1000, sensitivity: 2.5, raw: (lead) => 400 * (millivolts[LEADS[lead]!] ?? 0) })
  const letter = (name: string, number: number, document: Uint8Array) =>
    makeDicom({
      SOPClassUID: '1.2.840.10008.5.1.4.1.1.104.1', Modality: 'DOC', PixelData: undefined, SeriesNumber: number, SeriesDescription: name,
      MIMETypeOfEncapsulatedDocument: 'application/pdf', EncapsulatedDocument: document,
    })
  // The greys given to `makePdf` are how `shownPage` tells pages apart, so they must differ within
  // a document and have one decimal. In Torn the swapped reference has the same length, which
  // leaves the byte offsets in the PDF as they were, and latin1 carries every byte through the
  // string unchanged.
  const files = {
    Letter: letter('Letter', 1, makePdf([0.2, 0.4, 0.6])),
    // This document names a second page that does not exist.
    Torn: letter('Torn', 6, Buffer.from(makePdf([0.8, 0]).toString('latin1').replace('5 0 R]', '9 0 R]'), 'latin1')),
    Heart: makeDicom({ ...ECG_CLASS, SeriesNumber: 2, SeriesDescription: 'Heart', '54000100:SQ': [ecg] }),
    Findings: makeDicom({
      ...report('Chest CT', [section('Lungs', [section('Nodule', [reportNumber('Diameter', 7, 'mm', [reportCode('Side', 'Left')]), section('Earlier', [reportNumber('Diameter', 6, 'mm')])])])]),
      SeriesNumber: 3, SeriesDescription: 'Findings',
    }),
    Endoscopy: makeDicom(
      { SOPClassUID: '1.2.840.10008.5.1.4.1.1.77.1.1.1', Modality: 'ES', Rows: 32, Columns: 32, CineRate: 10, SeriesNumber: 4, SeriesDescription: 'Endoscopy' },
      { transferSyntax: '1.2.840.10008.1.2.4.102', frames: [[CLIP]] },
    ),
  }
  // Both visits share one series number and description and differ in instance number, so one
  // entry in the list has to lead to two files.
  const visit = (number: number) =>
    makeDicom({ ...report(`Visit ${number}`, [reportText('Summary', 'Normal')]), SeriesNumber: 5, InstanceNumber: number, SeriesDescription: 'Visits' })
  program = await startProgram({ files: { ...files, Visit1: visit(1), Visit2: visit(2) } })
  page = program.page
  await page.getByRole('treeitem', { name: 'Endoscopy' }).waitFor()
})

// If the start fails, `program` is still undefined here, and the `?.` keeps a second error from
// covering the first.
afterAll(() => program?.close())

/** Which page of the document is on screen, by its grey. */
const shownPage = () =>
  page.evaluate(() => {
    const canvas = document.querySelector<HTMLCanvasElement>('[data-page] canvas')
    // A canvas that is missing or has no width on screen gives undefined, so callers keep waiting.
    if (!canvas?.offsetWidth) return undefined
    const grey = canvas.getContext('2d')!.getImageData(5, 5, 1, 1).data[0]!
    const room = canvas.parentElement!.parentElement!.clientWidth
    // A grey of 0.2 is stored as 51, and 51 / 25.5 rounds to 2, which gives 0.2 again. `scale` and
    // `fit` share the divisor 612 and can be compared directly. `pixels` is 1 when one canvas
    // pixel covers one screen pixel: 1200 / 600 / 2 on a screen with a ratio of 2.
    return { grey: Math.round(grey / 25.5) / 10, scale: canvas.offsetWidth / 612, fit: room / 612, pixels: canvas.width / canvas.offsetWidth / devicePixelRatio }
  })
const reaches = (grey: number) => eventually(`the page in ${grey}`, async () => (await shownPage())?.grey === grey)

it('goes through the pages of a document and keeps them sharp at any size', async () => {
  await open('Letter')
  await reaches(0.2)
  expect(await button('Previous page').getAttribute('aria-disabled')).toBe('true')
  // Whoever is told nothing pastes the image that was copied before.
  await page.keyboard.press('Control+Shift+C')
  await page.getByText('Nothing was copied').waitFor()
  await page.keyboard.press('Escape')
  const fitted = (await shownPage())!
  expect(fitted.scale).toBeCloseTo(fitted.fit, 2)

  for (let press = 0; press < 3; press++) await page.keyboard.press('ArrowDown')
  await reaches(0.6)
  await page.getByText('Page 3 / 3').waitFor()
  expect(await button('Next page').getAttribute('aria-disabled')).toBe('true')

  await page.keyboard.press('Control+=')
  const zoomed = await eventually('a larger page', async () => {
    const now = await shownPage()
    // The threshold lies just below one zoom step of 1.25. Size and sharpness come from the same
    // look at the page, so a canvas that was merely stretched would show up as 0.8 in `pixels`.
    return now && now.scale > fitted.scale * 1.2 ? now : undefined
  })
  expect([zoomed.scale / fitted.scale, zoomed.pixels]).toEqual([expect.closeTo(1.25, 2), expect.closeTo(1, 2)])
  await page.keyboard.press('0')
  await eventually('the fitted page', async () => Math.abs((await shownPage())!.scale - fitted.scale) < 0.01)
})

it('a damaged page leaves the others to be read', async () => {
  await open('Torn')
  await reaches(0.8)
  await button('Next page').click()
  await page.getByRole('alert').getByText('damaged').waitFor()
  await button('Previous page').click()
  await reaches(0.8)
})

it('draws each lead of an ECG in its place and a millivolt as high as the gain says, and keeps to the beat that is zoomed', async () => {
  /** The distances between the traces of the three rows in mm, in the first, third and last column of leads. */
  const traces = () =>
    page.evaluate(() => {
      const canvas = document.querySelector<HTMLCanvasElement>('canvas[role="img"]')
      if (!canvas) return undefined
      const context = canvas.getContext('2d')!
      // The canvas width counts as 254 mm, which makes the distances independent of zoom and
      // screen resolution.
      const pixelsPerMm = canvas.width / 254
      return [40, 165, 230].map((mm) => {
        const column = context.getImageData(Math.round(mm * pixelsPerMm), 0, 1, canvas.height).data
        const lines: number[] = []
        for (let y = Math.round(25 * pixelsPerMm); y < canvas.height; y++) {
          // The red part tells a trace from the paper and its grid, which are both bright in red.
          const isDark = column[y * 4]! < 190
          // A trace is several pixels thick. Dark pixels within 4 of the recorded top edge belong
          // to the same line, and the -9 lets the first one count.
          if (isDark && y - (lines.at(-1) ?? -9) > 4) lines.push(y)
        }
        // With fewer than three lines the result holds NaN, which JSON writes as null, so the
        // comparison fails and the wait goes on.
        return [(lines[1]! - lines[0]!) / pixelsPerMm, (lines[2]! - lines[1]!) / pixelsPerMm].map(Math.round)
      })
    })
  await open('Heart')
  await page.getByText('10 mm/mV').waitFor()
  const raised = (mm: number) => [40 - mm, 40 + mm]
  await eventually('the traces', async () => JSON.stringify(await traces()) === JSON.stringify([raised(10), raised(10), [15, 65]]))
  await page.getByRole('radio', { name: 'Gain 20 mm/mV' }).click()
  // At this gain V5 rises 50 mm while rows are 40 mm apart, so its trace lies 10 mm above the
  // first row. From top to bottom the distances are then 10 and 80.
  await eventually('traces of twice the height', async () => JSON.stringify(await traces()) === JSON.stringify([raised(20), raised(20), [10, 80]]))

  /** The part of the recording in the middle of the pane, in thousandths of the whole. */
  const middle = () =>
    page.locator('canvas[role="img"]').evaluate((canvas) => {
      const { scrollLeft, clientWidth, scrollWidth } = canvas.parentElement!.parentElement!
      // With 3000 scrolled, a pane of 1000 and a width of 4000 this is 875. If zooming widened the
      // canvas to 5000, staying at the right edge would give 900 and keeping `scrollLeft` would
      // give 700.
      return Math.round(((scrollLeft + clientWidth / 2) / scrollWidth) * 1000)
    })
  for (let step = 0; step < 4; step++) await button('Zoom in').click()
  // The browser limits the scroll position to the end of the recording.
  await page.locator('canvas[role="img"]').evaluate((canvas) => canvas.parentElement!.parentElement!.scrollTo(1e6, 0))
  await eventually('the end', async () => (await middle()) > 700)
  const before = await middle()
  await button('Zoom in').click()
  expect(await middle()).toBe(before)
})

it('opens two levels of a report and copies its text', async () => {
  await open('Findings')
  await page.getByRole('heading', { name: 'Chest CT' }).waitFor()
  expect(await page.getByRole('article').innerText()).toContain('Side: Left')
  // Earlier sits on the third level, below Lungs and Nodule, so it starts closed.
  expect(await button('Earlier').getAttribute('aria-expanded')).toBe('false')
  await button('Expand all').click()
  await page.getByText('Diameter: 6 mm').waitFor()
  await button('Copy text').click()
  await page.getByText('Copied').waitFor()
})

it('leads to every file of a series', async () => {
  await open('Visits')
  await page.getByRole('heading', { name: 'Visit 1' }).waitFor()
  await button('Next file').click()
  await page.getByRole('heading', { name: 'Visit 2' }).waitFor()
  expect(await button('Next file').getAttribute('aria-disabled')).toBe('true')
  expect(await page.getByText('0 files').count()).toBe(0)
})

it('plays a video to its end, and only in the active cell', async () => {
  const video = page.locator('video')
  const time = () => video.evaluate((element: HTMLVideoElement) => element.currentTime)
  await open('Endoscopy')
  // Play has to lose its `aria-disabled` attribute altogether before the key is pressed.
  await button('Play').and(page.locator(':not([aria-disabled])')).waitFor()
  await page.keyboard.press('Space')
  await button('Pause').waitFor()
  await eventually('the end', async () => (await time()) === 2)
  await button('Play').waitFor()
  await page.keyboard.press('ArrowLeft')
  await eventually('the beginning', async () => (await time()) === 0)

  await page.getByRole('toolbar').getByRole('button').nth(1).click()
  await page.getByRole('region', { name: 'Viewport 2' }).press('Enter')
  await page.keyboard.press('ArrowRight')
  // The video was at 0 before the second viewport became active, so any other time means that the
  // key still reached it.
  expect(await time()).toBe(0)
})
