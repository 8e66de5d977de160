/** A folder with more series than the list can show at once: two patients with many series each. */
import type { Locator, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { makeDicom } from './dicom/make-dicom.ts'
import { makeSeries } from './dicom/make-series.ts'
import { startProgram, type RunningProgram } from './start-program.ts'

const SERIES = 25

let program: RunningProgram
let page: Page

const boxOf = async (element: Locator) => (await element.boundingBox())!
const chosen = () => page.getByRole('treeitem', { selected: true })

beforeAll(async () => {
  const files = ['Ada', 'Zoe'].flatMap((PatientName, patient) =>
    Array.from({ length: SERIES }, (_, at) => {
      // The program begins with a scout only where it finds nothing else. Here the one series that is none stands far down in the list.
      const ImageType = ['ORIGINAL', 'PRIMARY', patient === 1 && at === 15 ? 'AXIAL' : 'LOCALIZER']
      const common = { PatientName, PatientID: PatientName, StudyInstanceUID: `1.2.${patient + 1}`, SeriesNumber: at + 1, StudyDescription: `${PatientName}'s study`, ImageType }
      return makeSeries({ slices: 2 }, common).map((attributes, slice) => [`${PatientName}/${at}/${slice}`, makeDicom(attributes)] as const)
    }),
  )
  program = await startProgram({ files: Object.fromEntries(files.flat()) })
  page = program.page
  await page.setViewportSize({ width: 1280, height: 800 })
  await page.getByText('Patients: 2').waitFor()
})

afterAll(() => program?.close())

it('shows the series on screen in the list, below its patient and study', async () => {
  await chosen().getByText('#16').waitFor()
  const row = await boxOf(chosen())
  const patient = await boxOf(page.getByText('Zoe', { exact: true }))
  const study = await boxOf(page.getByText("Zoe's study"))
  const foot = await boxOf(page.getByRole('contentinfo'))
  expect(study.y).toBeGreaterThan(patient.y)
  expect(row.y).toBeGreaterThan(study.y)
  expect(row.y + row.height).toBeLessThanOrEqual(foot.y)
  expect([await chosen().getAttribute('aria-posinset'), await chosen().getAttribute('aria-setsize')]).toEqual(['16', String(SERIES)])
})

it('leaves the list where the user has scrolled it, with a scroll bar that the handle does not cover', async () => {
  const tree = page.getByRole('tree')
  const list = await boxOf(tree.locator('..'))
  const handle = await boxOf(page.getByRole('button', { name: 'Hide study list' }))
  expect(list.x + list.width).toBeLessThanOrEqual(handle.x)
  await page.mouse.move(list.x + 50, list.y + 300)
  await page.mouse.wheel(0, -10_000)
  await expect.poll(async () => (await boxOf(tree)).y).toBe(list.y)
})

it('keeps the layout buttons under the pointer, and other cells with the same patient', async () => {
  const fourUp = page.getByRole('button', { name: 'Four-up grid' })
  const before = await boxOf(fourUp)
  await fourUp.click()
  await page.getByRole('region', { name: 'Viewport 4' }).waitFor()
  expect((await boxOf(fourUp)).x).toBeCloseTo(before.x, 0)
  for (const number of [2, 3, 4]) {
    await page.getByRole('region', { name: `Viewport ${number}` }).click()
    await chosen().waitFor()
    await page.getByText('Zoe', { exact: true }).waitFor()
    expect(await page.evaluate(() => document.querySelector<HTMLElement>('[aria-selected="true"]')?.dataset.row)).toMatch(/^1\.2\.2\./)
  }
})
