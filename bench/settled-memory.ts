import type { Page } from 'playwright-core'

/** How many images the main window has read again is chance before that, and how much of it is garbage. */
const SETTLED_MS = 20_000

/** Of the whole program, in megabytes, after a window was closed. */
export async function settledMemory(main: Page): Promise<number> {
  await main.waitForTimeout(SETTLED_MS)
  return ((await main.evaluate(() => vexa.getMemoryUsage())).appRss ?? 0) / 2 ** 20
}
