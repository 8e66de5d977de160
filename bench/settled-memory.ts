import type { Page } from 'playwright-core'

/** Before this time the figure depends on chance: the main window still reads images again, and garbage is not yet collected. */
const SETTLED_MS = 20_000

/** The memory of the whole program in megabytes. Call it when a window has been closed. */
export async function settledMemory(main: Page): Promise<number> {
  await main.waitForTimeout(SETTLED_MS)
  return ((await main.evaluate(() => vexa.getMemoryUsage())).appRss ?? 0) / 2 ** 20
}
