/** What ten series, opened and closed one after the other, leave behind in the page. */
import path from 'node:path'
import type { Page } from 'playwright-core'
import { writeCtSeries } from './ct-series.ts'
import type { Figure } from './figure.ts'
import { inOrvelle } from './viewing.ts'
import { withFolder } from './with-folder.ts'

const SERIES = 10
const SLICES = 100

async function megabytesAfterClosing(page: Page): Promise<number> {
  await page.getByRole('button', { name: 'Home' }).click()
  await page.getByRole('button', { name: 'Open folder' }).waitFor()
  const session = await page.context().newCDPSession(page)
  await session.send('HeapProfiler.collectGarbage')
  await session.detach()
  return (await page.evaluate(() => vexa.getMemoryUsage())).rss / 2 ** 20
}

export function benchMemory(): Promise<Figure[]> {
  return withFolder(async (folder) => {
    for (let series = 1; series <= SERIES; series++) await writeCtSeries(folder, SLICES, series)
    return inOrvelle(path.join(folder, 'S1'), async (page, program) => {
      await page.evaluate((files) => probe.allRead(files), SLICES)
      const first = await megabytesAfterClosing(page)
      let last = first
      for (let series = 2; series <= SERIES; series++) {
        await program.answerDialog(path.join(folder, `S${series}`))
        await page.getByRole('button', { name: 'Open folder' }).click()
        await page.evaluate((files) => probe.allRead(files), SLICES * series)
        last = await megabytesAfterClosing(page)
      }
      return [{ name: 'memory after ten series', unit: 'MB', value: last, baseline: { name: 'after the first', value: first } }]
    })
  })
}
