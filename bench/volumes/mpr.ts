/** MPR of a series that the main window has already read: how fast its window opens and reacts, and how much memory stays in use after it. */
import type { Page } from 'playwright-core'
import { openWindow } from '../../tests/open-series.ts'
import { writeCtSeries } from '../ct-series.ts'
import type { Figure } from '../figure.ts'
import { settledMemory } from '../settled-memory.ts'
import { inBareToolkit, inOrvelle, readPixels } from '../viewing.ts'
import { withFolder } from '../with-folder.ts'

const SLICES = 300
const TIMES = 10
const MOVES = 40

async function openMpr(main: Page): Promise<{ readonly page: Page; readonly firstMs: number; readonly ms: number }> {
  const start = performance.now()
  const page = await openWindow(main.getByRole('button', { name: /^Open MPR/ }))
  // The first picture is the middle slice, which is shown while the volume is still loading. This looks for it in each frame, and a
  // locator would only twice a second.
  await page.waitForFunction(() => document.querySelector('[data-plane] [data-edge]'))
  const firstMs = performance.now() - start
  await page.waitForFunction(() => document.querySelector('[role=toolbar]') && !document.body.textContent.includes('Building volume'))
  await readPixels(page)
  return { page, firstMs, ms: performance.now() - start }
}

async function closeMpr(main: Page, page: Page): Promise<void> {
  await Promise.all([page.waitForEvent('close'), page.getByRole('button', { name: 'Exit MPR' }).click().catch(() => {})])
  // By then the main window shows its series again.
  await main.waitForTimeout(3000)
}

/** How long each step of the crosshairs takes until all planes are drawn, in ms. */
async function moveCrosshairs(page: Page): Promise<number> {
  const { x, y, width, height } = (await page.locator('[data-plane=axial]').boundingBox())!
  await page.mouse.move(x + width / 2 + 30, y + height / 2 + 30)
  await page.mouse.down()
  return page.evaluate(async ([left, top, moves]) => {
    const planes = [...document.querySelectorAll('[data-plane=sagittal] [data-view], [data-plane=coronal] [data-view]')]
    const start = performance.now()
    for (let move = 0; move < moves; move++) {
      const drawn = planes.map((plane) => new Promise((done) => plane.addEventListener('CORNERSTONE_IMAGE_RENDERED', done, { once: true })))
      window.dispatchEvent(new MouseEvent('mousemove', { clientX: left + move * 2, clientY: top + move * 2, buttons: 1 }))
      await Promise.all(drawn)
      for (const plane of planes) plane.querySelector('canvas')!.getContext('2d')!.getImageData(0, 0, 1, 1)
    }
    return (performance.now() - start) / moves
  }, [x + width / 2, y + height / 2, MOVES] as const).finally(() => page.mouse.up())
}

export function benchMpr(): Promise<Figure[]> {
  return withFolder(async (folder) => {
    const files = await writeCtSeries(folder, SLICES)
    const { firstSlice, opened, size, step, first, last } = await inOrvelle(folder, async (main) => {
      await main.evaluate((slices) => probe.allRead(slices), SLICES)
      await main.waitForTimeout(1000)
      const { page, firstMs, ms } = await openMpr(main)
      const box = (await page.locator('[data-plane=axial]').boundingBox())!
      const stepMs = await moveCrosshairs(page)
      await closeMpr(main, page)
      const afterFirst = await settledMemory(main)
      for (let time = 1; time < TIMES; time++) await closeMpr(main, (await openMpr(main)).page)
      return { firstSlice: firstMs, opened: ms, size: box, step: stepMs, first: afterFirst, last: await settledMemory(main) }
    })
    const bare = await inBareToolkit(files, size, async (page) => {
      const fillStart = performance.now()
      await page.evaluate(() => toolkit.fill())
      const filled = performance.now() - fillStart
      await page.waitForTimeout(1000)
      const start = performance.now()
      await page.evaluate(({ width, height }) => toolkit.showPlanes(width, height), size)
      await readPixels(page)
      const decoded = performance.now() - start
      return { decoded, fromFiles: filled + decoded }
    })
    return [
      { name: 'the middle slice before them', unit: 'ms', value: firstSlice },
      { name: `three planes of ${SLICES} slices`, unit: 'ms', value: opened, baseline: { name: 'bare toolkit, decoded', value: bare.decoded } },
      { name: 'the same', unit: 'ms', value: opened, baseline: { name: 'bare toolkit, from its files', value: bare.fromFiles } },
      { name: 'a step of the crosshairs', unit: 'ms', value: step },
      { name: `memory after ${TIMES} times`, unit: 'MB', value: last, baseline: { name: 'after the first', value: first } },
    ]
  })
}
