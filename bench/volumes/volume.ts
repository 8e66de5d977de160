/** How long it takes to show another plane of a series whose images are decoded already, also with its gantry tilt corrected. */
import type { Locator, Page } from 'playwright-core'
import { writeCtSeries } from '../ct-series.ts'
import type { Figure } from '../figure.ts'
import { inBareToolkit, inOrvelle, readPixels, sizeOfImage } from '../viewing.ts'
import { withFolder } from '../with-folder.ts'

const SLICES = 300
const TILT_DEG = 15

async function timeOf(page: Page, work: () => Promise<unknown>): Promise<number> {
  const start = performance.now()
  await work()
  await readPixels(page)
  return performance.now() - start
}

const untilShown = (page: Page, button: Locator) =>
  timeOf(page, async () => {
    await button.click()
    await page.locator('[role=radiogroup][aria-busy=false]').waitFor()
  })

export function benchVolume(): Promise<Figure[]> {
  return withFolder(async (folder) => {
    const files = await writeCtSeries(folder, SLICES, 1, TILT_DEG)
    const { plane, corrected, size } = await inOrvelle(folder, async (page) => {
      await page.evaluate((slices) => probe.allRead(slices), SLICES)
      await page.waitForTimeout(1000)
      return {
        size: await sizeOfImage(page),
        plane: await untilShown(page, page.getByRole('radio', { name: /^Sagittal/ })),
        corrected: await untilShown(page, page.getByRole('button', { name: 'Correct tilt' })),
      }
    })
    const bare = await inBareToolkit(files, size, async (page) => {
      await page.evaluate(() => toolkit.fill())
      await page.waitForTimeout(1000)
      return timeOf(page, () => page.evaluate(() => toolkit.showPlane()))
    })
    const baseline = { name: 'bare toolkit', value: bare }
    return [
      { name: `plane of ${SLICES} slices`, unit: 'ms', value: plane, baseline },
      { name: 'with its tilt corrected', unit: 'ms', value: corrected, baseline },
    ]
  })
}
