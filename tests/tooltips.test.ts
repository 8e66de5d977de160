/** Tooltips leave the controls beside their own in sight, in every window and also where there is little room. */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { coveredControls } from './covered-controls.ts'
import { makePhantom } from './dicom/make-phantom.ts'
import { chooseSeries, openWindow, untilReady } from './open-series.ts'
import { startProgram, type RunningProgram } from './start-program.ts'

const SIZES = [{ width: 1280, height: 800 }, { width: 1024, height: 600 }]
const IMAGE = { Rows: 40, Columns: 40, PixelSpacing: [2, 2], WindowCenter: 100, WindowWidth: 200 } as const

let program: RunningProgram
let main: Page

beforeAll(async () => {
  const body = (x: number, y: number, z: number) => (Math.hypot(x - 40, y - 40, z - 40) < 30 ? 200 : 0)
  program = await startProgram({ files: Object.fromEntries([
    ...makePhantom({ name: 'Chest', number: 1, slices: 60, sliceMm: 1.5, image: IMAGE }, body),
    ...makePhantom({ name: 'Head', number: 2, slices: 60, sliceMm: 1.5, image: { ...IMAGE, Modality: 'MR' } }, body),
  ]) })
  main = program.page
  await chooseSeries(main, 'Chest')
  // Its tools come with the image.
  await untilReady(main.getByRole('region', { name: 'Viewport 1' }))
})

afterAll(() => program?.close())

async function expectNothingCovered(page: Page, atLeast: number): Promise<void> {
  for (const size of SIZES) {
    await page.setViewportSize(size)
    await page.waitForTimeout(500)
    const { seen, faults } = await coveredControls(page)
    expect(faults).toEqual([])
    expect(seen).toBeGreaterThanOrEqual(atLeast)
  }
}

it('the main window, and the panel that measures volumes', async () => {
  await expectNothingCovered(main, 30)
  await main.getByRole('button', { name: 'Volume Measurement' }).click()
  const panel = main.getByRole('dialog', { name: 'Volume Measurement' })
  await panel.getByRole('button', { name: 'Start' }).nth(1).click()
  await expectNothingCovered(main, 30)
  await panel.getByRole('button', { name: 'Close' }).click()
})

it.each([
  ['MPR', 'CT', /^Open MPR/, 'Exit MPR', 20],
  // Its toolbar is the fullest for an MR series.
  ['3D', 'MR', /^Open 3D/, 'Exit 3D', 15],
  ['curved MPR', 'CT', /^Open curved/, 'Exit', 5],
])('the window for %s', async (_, modality, opener, exit, atLeast) => {
  await chooseSeries(main, modality === 'CT' ? 'Chest' : 'Head', modality)
  const window = await openWindow(main.getByRole('button', { name: opener }))
  const question = window.getByRole('button', { name: 'Open normal' })
  await question.or(window.getByRole('toolbar')).first().waitFor()
  if (await question.isVisible()) await question.click()
  await window.getByRole('toolbar').waitFor()
  const guide = window.getByRole('button', { name: 'Got it' }).last()
  if (await guide.isVisible()) await guide.click()
  await window.getByText('Building volume').waitFor({ state: 'detached' })
  await expectNothingCovered(window, atLeast)
  await window.getByRole('button', { name: exit, exact: true }).click().catch(() => {})
})
