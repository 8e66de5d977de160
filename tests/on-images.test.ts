/** What lies on the images leaves their middle free, keeps its place and stays readable, in cells of every size and whatever there is to say. */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { completeAttributes, makeDicom, type Attributes } from './dicom/make-dicom.ts'
import { marks, presentationState, shape } from './dicom/make-presentation.ts'
import { report, reportItem } from './dicom/make-report.ts'
import { makeSeries } from './dicom/make-series.ts'
import { faultsOnImages } from './lying-on-image.ts'
import { chooseSeries, fillCells, pauseIn, tapKey } from './open-series.ts'
import { startProgram, type RunningProgram } from './start-program.ts'

/** All of it is in the upper corners when the patient's lines are on. */
const PATIENT = {
  PatientName: 'Yildirim^Ayse Nur', PatientID: '48213377', PatientBirthDate: '19620214', PatientSex: 'F', InstitutionName: 'City Hospital Radiology',
  AccessionNumber: 'A0023118', StudyDescription: 'Head and neck with contrast', StudyTime: '101500',
}
const HEAD = { ...PATIENT, Rows: 32, Columns: 32, PixelSpacing: [7, 7], WindowCenter: 1035, WindowWidth: 2070 }
const LONG = 'T1 MPRAGE sag p2 iso 1.0 MPR tra after contrast'
const REJECTED = { '00080100:SH': '113001', '00080102:SH': 'DCM', '00080104:LO': 'Rejected for Quality Reasons' }
const WINDOWS = [[1920, 1080], [1366, 768], [1280, 720], [960, 640]] as const
const [ALONE, GRID, LAYOUTS] = [0, 2, 4]

let program: RunningProgram
let page: Page

const cell = () => page.getByRole('region', { name: 'Viewport 1' })
const layout = (at: number) => page.getByRole('toolbar').first().getByRole('button').nth(at).click()

beforeAll(async () => {
  const files: Record<string, Buffer> = {}
  const add = (name: string, number: number, images: readonly Attributes[]) => images.map((image, at) => {
    const attributes = completeAttributes({ ...HEAD, SeriesDescription: name, SeriesNumber: number, ...image })
    files[`${number}-${at}`] = makeDicom(attributes)
    return reportItem('IMAGE', undefined, { ReferencedSOPSequence: [{ ReferencedSOPInstanceUID: attributes.SOPInstanceUID }] })
  })
  // So many slices make a volume, so that there are planes to choose from.
  const important = add('Heart', 1, makeSeries({ slices: 32, phases: 3 }))
  const rejected = add('Rejected', 2, makeSeries({ slices: 32, phases: 2 }))
  add('Film', 3, makeSeries({ slices: 1 }, { NumberOfFrames: 20, FrameTime: 40 }))
  const marked = { SeriesInstanceUID: '1.2.3.4', SOPInstanceUID: '1.2.3.4.1' }
  add(LONG, 4, [...makeSeries({ slices: 1 }, marked), ...makeSeries({ slices: 2 }, { SeriesInstanceUID: '1.2.3.4' })])
  const probe = { Modality: 'US', SeriesInstanceUID: '1.2.3.5', SOPInstanceUID: '1.2.3.5.1', ImageOrientationPatient: [1, 0, 0, 0, 1, 0] }
  const [key, bad] = add('Ovary', 5, [probe, { ...probe, SOPInstanceUID: '1.2.3.5.2', InstanceNumber: 2 }])
  const keyObject = { ...PATIENT, SOPClassUID: '1.2.840.10008.5.1.4.1.1.88.59', Modality: 'KO', SeriesNumber: 9 }
  files.KO1 = makeDicom(report('Of Interest', [...important, key!], keyObject))
  files.KO2 = makeDicom(report('', [...rejected, bad!], { ...keyObject, InstanceNumber: 2, ConceptNameCodeSequence: [REJECTED] }))
  files.PR = makeDicom(presentationState([marked, probe], { ...PATIENT, ...marks([shape('POLYLINE', [2, 2, 9, 9])]) }))
  program = await startProgram({ files })
  page = program.page
  await page.getByText('Patients: 1').waitFor()
  await layout(GRID)
  await fillCells(page, ['Heart', 'Rejected', 'Film', LONG])
})

afterAll(() => program?.close())

async function namePatient(isNamed: boolean): Promise<void> {
  const choice = page.getByRole('checkbox', { name: 'Show patient info on image' })
  if (!(await choice.isVisible())) await page.getByRole('button', { name: 'Show details panel' }).click()
  await choice.setChecked(isNamed)
}

async function expectOrder(): Promise<void> {
  for (const [width, height] of WINDOWS) {
    await page.setViewportSize({ width, height })
    for (let at = 0; at < LAYOUTS; at++) {
      await layout(at)
      await page.mouse.move(5, 5)
      await page.waitForTimeout(200)
      await expect.poll(() => faultsOnImages(page)).toEqual([])
      // On the image its value comes, which may reach into the middle of a small one.
      const { x, y, width: across, height: down } = (await page.locator('.ov-stack-viewport').first().boundingBox())!
      await page.mouse.move(x + across / 2, y + down / 2)
      await page.getByText(/^HU: /).first().waitFor()
      await expect.poll(async () => (await faultsOnImages(page)).filter((fault) => / on /.test(fault))).toEqual([])
    }
  }
}

it('leaves the middle of the images free', expectOrder)

it('does so with the lines about the patient, too, and in Turkish', async () => {
  await namePatient(true)
  await expectOrder()
  await page.getByRole('button', { name: 'Türkçe' }).click()
  await expectOrder()
  await page.getByRole('button', { name: 'English' }).click()
  await namePatient(false)
})

it('moves nothing when the bars come and go, or the next phase is there', async () => {
  await page.evaluate(() => document.addEventListener('transitionrun', ({ target }) => {
    if ((target as Element).matches('.viewportBottomBars')) document.body.dataset.barsFaded = ''
  }))
  const places = () => cell().locator('[data-on-image]:not(:empty)').evaluateAll((elements) => elements.map((element) => {
    const { x, y, height } = element.getBoundingClientRect()
    return `${element.ariaLabel ?? element.textContent.replace(/\d+/g, '0')} ${Math.round(x)} ${Math.round(y)} ${Math.round(height)}`
  }))
  for (const [width, height] of [WINDOWS[1], WINDOWS[3]]) {
    await page.setViewportSize({ width, height })
    for (const at of [ALONE, GRID]) {
      await layout(at)
      await page.mouse.move(5, 5)
      // The cell takes its new size in one frame, and the toolkit draws the scale in a later one.
      for (const ms of [200, 0, 0]) await pauseIn(page, ms)
      await expect.poll(places).not.toContain('0 cm 0 0 0')
      const before = await places()
      const next = cell().getByRole('button', { name: 'Next phase' })
      const { x, y } = (await next.boundingBox())!
      await page.mouse.move(x + 5, y + 5)
      expect(await places()).toEqual(before)
      await expect.poll(() => cell().locator('.viewportBottomBars').evaluate((bars) => getComputedStyle(bars).opacity)).toBe('1')
      await page.evaluate(() => delete document.body.dataset.barsFaded)
      // The second press meets the same button, without a movement.
      for (const phase of [2, 3]) {
        await page.mouse.click(x + 5, y + 5)
        await cell().getByText(`Phase ${phase} / 3`).first().waitFor()
        await expect.poll(places).toEqual(before)
        await expect.poll(() => page.evaluate(([left, top]) => document.elementFromPoint(left!, top!)?.closest('button')?.ariaLabel, [x + 5, y + 5])).toBe('Next phase')
      }
      expect(await page.locator('body[data-bars-faded]').count()).toBe(0)
      await cell().press('Alt+ArrowLeft')
      await cell().getByText('Phase 2 / 3').first().waitFor()
      await cell().press('Alt+ArrowLeft')
      await cell().getByText('Phase 1 / 3').first().waitFor()
      await page.mouse.move(x, height - 5)
      await expect.poll(places).toEqual(before)
    }
  }
})

it('lets nothing appear under a line that is being drawn', async () => {
  await layout(GRID)
  await cell().getByRole('button', { name: 'Measure', exact: true }).click()
  await cell().getByRole('button', { name: 'Length' }).click()
  const image = (await cell().locator('.ov-stack-viewport').boundingBox())!
  const bars = cell().locator('.viewportBottomBars')
  const [x, foot] = [image.x + image.width / 2, image.y + image.height - 8]
  const opacity = () => bars.evaluate((element) => getComputedStyle(element).opacity)
  await page.mouse.move(x, image.y + image.height / 2)
  await page.mouse.down()
  await page.mouse.move(x, foot, { steps: 5 })
  await page.waitForTimeout(300)
  expect(await opacity()).toBe('0')
  await page.mouse.up()
  await page.mouse.move(x + 5, foot, { steps: 2 })
  await expect.poll(opacity).toBe('1')
})

it('leaves an ultrasound image to what the machine has written on it', async () => {
  await page.setViewportSize({ width: 1366, height: 768 })
  await layout(ALONE)
  await chooseSeries(page, 'Ovary', 'US')
  await namePatient(true)
  const onImage = () => cell().locator('[data-on-image]:not([role=group], [role=toolbar], :has([role]), :empty)').evaluateAll((elements) =>
    elements.filter((element) => element.checkVisibility({ checkVisibilityCSS: true })).map(({ textContent }) => textContent))
  await expect.poll(onImage).toEqual([expect.stringMatching(/^\d+ cm$/), 'R', 'L', 'A'])
  const header = cell().locator('.viewerToolbar')
  await header.getByText(/Yildirim Ayse Nur/).waitFor()
  await header.getByText(/^US · Ovary · 1\/2 · WL: 1,?035 · WW: 2,?070 · /).waitFor()
  await header.getByRole('img', { name: 'Key image' }).waitFor()
  await header.getByRole('img', { name: 'Saved marks available' }).waitFor()
  await header.getByRole('button', { name: 'Play' }).waitFor()
  await tapKey(page, 'ArrowDown')
  await header.getByText('Rejected for Quality Reasons').waitFor()
  await namePatient(false)
})
