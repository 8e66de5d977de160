/** How much memory the page keeps after ten series have been opened and closed one after the other. */
import path from 'node:path'
import type { Page } from 'playwright-core'
import { writeCtSeries } from './ct-series.ts'
import type { Figure } from './figure.ts'
import { inOrvelle } from './viewing.ts'
import { withFolder } from './with-folder.ts'

const SERIES = 10
const SLICES = 100

/** Collects garbage in the page and in its decode workers, which would otherwise keep the buffers of their last images for a while. */
async function collectGarbage(page: Page): Promise<void> {
  const session = await page.context().newCDPSession(page)
  const workers: string[] = []
  // Listens before automatic attaching is turned on, because workers that already run are
  // announced while that command is carried out.
  session.on('Target.attachedToTarget', ({ sessionId }) => workers.push(sessionId))
  // Without flattening, a worker has no session object of its own here. Commands to it are wrapped
  // as text, and its answers come back as events of this session.
  await session.send('Target.setAutoAttach', { autoAttach: true, waitForDebuggerOnStart: false, flatten: false })
  // Stops the benchmark, since a figure that still held the buffers of the workers would look like
  // memory that the page keeps.
  if (workers.length === 0) throw new Error('No decode workers found')
  const message = JSON.stringify({ id: 1, method: 'HeapProfiler.collectGarbage' })
  for (const sessionId of workers) {
    // Workers are handled one by one because this takes the next message from whichever worker
    // sends it.
    const collected = new Promise((resolve) => session.once('Target.receivedMessageFromTarget', resolve))
    await session.send('Target.sendMessageToTarget', { sessionId, message })
    await collected
  }
  await session.send('HeapProfiler.collectGarbage')
  await session.detach()
}

/**
 * Turns bytes into units of 1,048,576, so 524,288,000 bytes come out as 500.
 */
const megabytes = async (page: Page): Promise<number> => (await page.evaluate(() => vexa.getMemoryUsage())).rss / 2 ** 20

async function closeSource(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Home' }).click()
  // Waits until the start page is back, whose button the loop in benchMemory clicks next.
  await page.getByRole('button', { name: 'Open folder' }).waitFor()
}

export function benchMemory(): Promise<Figure[]> {
  return withFolder(async (folder) => {
    for (let series = 1; series <= SERIES; series++) await writeCtSeries(folder, SLICES, series)
    return inOrvelle(path.join(folder, 'S1'), async (page, program) => {
      await page.evaluate((files) => probe.allRead(files), SLICES)
      await closeSource(page)
      await collectGarbage(page)
      // The baseline is taken after one series was opened, closed and cleaned up, so the final
      // figure differs from it by what nine more series leave behind.
      const first = await megabytes(page)
      for (let series = 2; series <= SERIES; series++) {
        // The answer is set before the click, so that it is ready when the button opens the
        // dialog.
        await program.answerDialog(path.join(folder, `S${series}`))
        await page.getByRole('button', { name: 'Open folder' }).click()
        // The probe counts reads over the whole life of the page. After the third series it has to
        // reach 300, not 100.
        await page.evaluate((files) => probe.allRead(files), SLICES * series)
        await closeSource(page)
      }
      // Must be measured before the collection below, which would take away what this figure
      // shows.
      const withGarbage = await megabytes(page)
      await collectGarbage(page)
      return [
        { name: 'memory after ten series', unit: 'MB', value: await megabytes(page), baseline: { name: 'after the first', value: first } },
        { name: 'with garbage', unit: 'MB', value: withGarbage },
      ]
    })
  })
}
