/** How fast the rest of a series is loaded after its first image. */
import type { Page } from 'playwright-core'
import { writeCtSeries } from './ct-series.ts'
import type { Figure } from './figure.ts'
import { inBareToolkit, inOrvelle, sizeOfImage } from './viewing.ts'
import { withFolder } from './with-folder.ts'

const SLICES = 400

/**
 * The clock starts when the first image is drawn and stops when the last of the files has been
 * read. If that takes 8000 ms, 400 slices make 50 a second.
 */
const slicesPerSecond = (page: Page) =>
  page.evaluate(async (slices) => (slices * 1000) / ((await probe.allRead(slices)) - (await probe.firstImage).drawn), SLICES)

export function benchFilling(): Promise<Figure[]> {
  return withFolder(async (folder) => {
    const files = await writeCtSeries(folder, SLICES)
    const { value, size } = await inOrvelle(folder, async (page) => ({ size: await sizeOfImage(page), value: await slicesPerSecond(page) }))
    const bare = await inBareToolkit(files, size, async (page) => {
      // With void the script returns at once and leaves the loading running, so that the probe
      // does the waiting, as it does for the program.
      await page.evaluate(() => void toolkit.fill())
      return slicesPerSecond(page)
    })
    return [{ name: 'filling a stack', unit: 'slices/s', value, baseline: { name: 'bare toolkit', value: bare } }]
  })
}
