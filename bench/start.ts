/** How long the program takes from its start to the first thing on its page, compared with the browser alone, and to the first image. */
import type { Page } from 'playwright-core'
import { eventually, startProgram } from '../tests/start-program.ts'
import { writeCtSeries } from './ct-series.ts'
import type { Figure } from './figure.ts'
import { startPlainBrowser } from '../tests/plain-browser.ts'
import { withFolder } from './with-folder.ts'

const STARTS = 3
const SLICES = 200

const firstPaint = (page: Page) =>
  eventually('the first paint', () =>
    page.evaluate(() => {
      const [paint] = performance.getEntriesByName('first-contentful-paint')
      return paint && performance.timeOrigin + paint.startTime
    }),
  )

/** Starts the packaged program of this path, or the one in the sources. */
export async function startOrvelle(program?: string): Promise<number> {
  const startedAt = Date.now()
  const { page, close } = await startProgram(program ? { program } : {})
  try {
    return (await firstPaint(page)) - startedAt
  } finally {
    await close()
  }
}

/** Starts the program with a folder to open. */
async function startWithImages(folder: string): Promise<number> {
  const startedAt = Date.now()
  const { page, close } = await startProgram({ path: folder })
  try {
    const shownAt = await page.evaluate(
      () =>
        new Promise<number>((resolve) => {
          const rendered = ({ target }: Event) => (target as Element).closest('#root') && resolve(Date.now())
          addEventListener('CORNERSTONE_IMAGE_RENDERED', rendered, { capture: true })
          // The program may draw the first image itself, before the toolkit is ready. A task of this priority runs right after
          // the frame that shows it.
          const painted = () => void scheduler.postTask(() => resolve(Date.now()), { priority: 'user-blocking' })
          new MutationObserver((_, observer) => {
            if (!document.querySelector('[data-qa="still-picture"]')) return
            observer.disconnect()
            requestAnimationFrame(painted)
          }).observe(document, { childList: true, subtree: true })
        }),
    )
    return shownAt - startedAt
  } finally {
    await close()
  }
}

async function startBrowserAlone(): Promise<number> {
  const browser = await startPlainBrowser()
  try {
    return (await firstPaint(browser.page)) - browser.startedAt
  } finally {
    await browser.close()
  }
}

export async function fastest(start: () => Promise<number>): Promise<number> {
  const times: number[] = []
  for (let count = 0; count < STARTS; count++) times.push(await start())
  return Math.min(...times)
}

export async function benchStart(): Promise<Figure[]> {
  const baseline = { name: 'browser alone', value: await fastest(startBrowserAlone) }
  const image = await withFolder(async (folder) => {
    await writeCtSeries(folder, SLICES)
    return fastest(() => startWithImages(folder))
  })
  return [
    { name: 'start to first paint', unit: 'ms', value: await fastest(() => startOrvelle()), baseline },
    { name: 'start to first image', unit: 'ms', value: image, baseline },
  ]
}
