/** How long it takes from the user's click to the first image, and how long each step takes. */
import type { Page } from 'playwright-core'
import { writeCtSeries } from './ct-series.ts'
import type { Figure } from './figure.ts'
import { inBareToolkit, inOrvelle, sizeOfImage } from './viewing.ts'
import { withFolder } from './with-folder.ts'

const SLICES = 200

async function timesOf(page: Page) {
  const { opened, asked, read, decoded, shown } = await page.evaluate(() => probe.firstImage)
  // The first four values are gaps between neighbouring times and add up to the last. Times of
  // 100, 130, 150, 190 and 220 give 30, 20, 40 and 30, and 120 from click to image.
  return { 'finding it': asked - opened, read: read - asked, decode: decoded - read, render: shown - decoded, 'click to first image': shown - opened }
}

export function benchFirstImage(): Promise<Figure[]> {
  return withFolder(async (folder) => {
    const files = await writeCtSeries(folder, SLICES)
    const { times, size } = await inOrvelle(folder, async (page) => ({ times: await timesOf(page), size: await sizeOfImage(page) }))
    // Both pages go through timesOf, so each step of the program finds its counterpart here under
    // the same name.
    const bare: Readonly<Record<string, number>> = await inBareToolkit(files, size, timesOf)
    return Object.entries(times).map(([name, value]) => ({ name, value, unit: 'ms', baseline: { name: 'bare toolkit', value: bare[name]! } }))
  })
}
