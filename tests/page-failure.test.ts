/** Quick hands do not stop a window, and one that stops all the same comes back with what was open. */
import type { Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { makePhantom } from './dicom/make-phantom.ts'
import { openWindow, pressThere } from './open-series.ts'
import { crashPage, eventually, OWN_PROCESSES, startProgram } from './start-program.ts'

const IMAGE = { Rows: 512, Columns: 512, PixelSpacing: [0.5, 0.5] } as const
const series = (name: string, number: number) => makePhantom({ name, number, slices: 60, image: IMAGE }, (x) => x)

const cells = async (main: Page) => (await main.getByRole('region', { name: /^Viewport/ }).allInnerTexts()).map((text) => /Head|Neck/.exec(text)?.[0])

it('keeps a study through a plane, MPR and a crash of the page, but does not open it for ever', async () => {
  const program = await startProgram({ files: Object.fromEntries([...series('Head', 1), ...series('Neck', 2)]), env: OWN_PROCESSES })
  const { page } = program
  await page.getByRole('slider', { name: 'Slice scroller' }).waitFor()
  await page.getByRole('button', { name: 'Two viewports side by side' }).click()
  const before = ['Neck', 'Head']
  await page.getByText('#2 Neck').click()
  await page.getByText('#1 Head').dragTo(page.getByRole('region', { name: 'Viewport 2' }))
  await eventually('both series', async () => (await cells(page)).join() === before.join())

  // Each of these comes while the one before it is still at work.
  const openMpr = page.getByRole('button', { name: /^Open MPR/ })
  const paused = (main: Page) => main.getByText('2D view paused')
  await pressThere(page.getByRole('radio', { name: /^Sagittal/ }).first())
  await openWindow(openMpr)
  await paused(page).waitFor()
  await page.evaluate(() => vexa.closeAdvancedWindow())
  await paused(page).waitFor({ state: 'detached' })
  await openWindow(openMpr)
  await paused(page).waitFor()

  const second = await crashPage(program, page)
  await paused(second).waitFor()
  await second.evaluate(() => vexa.closeAdvancedWindow())
  await second.getByRole('slider', { name: 'Slice scroller' }).first().waitFor()
  await expect.poll(() => cells(second)).toEqual(before)

  const third = await crashPage(program, second)
  await third.getByText('This window stopped again').waitFor()
  await third.getByRole('button', { name: 'Open folder' }).waitFor()
  await program.close()
})
