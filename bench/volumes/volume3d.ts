/** The 3-D window: how soon it opens, how smoothly it turns under the mouse, and how much memory stays in use after it. */
import type { Page } from 'playwright-core'
import { openWindow } from '../../tests/open-series.ts'
import { writeCtSeries } from '../ct-series.ts'
import type { Figure } from '../figure.ts'
import { settledMemory } from '../settled-memory.ts'
import { inOrvelle } from '../viewing.ts'
import { withFolder } from '../with-folder.ts'

const SLICES = 300
const TIMES = 10
const MOVES = 100

async function openVolume(main: Page): Promise<{ readonly page: Page; readonly ms: number }> {
  const start = performance.now()
  const page = await openWindow(main.getByRole('button', { name: /^Open 3D/ }))
  const ready = page.getByText('3D', { exact: true })
  const prompt = page.getByRole('button', { name: 'Open normal' })
  await prompt.or(ready).waitFor()
  if (await prompt.isVisible()) {
    await page.getByRole('checkbox').check()
    await prompt.click()
  }
  await ready.waitFor()
  return { page, ms: performance.now() - start }
}

async function closeVolume(main: Page, page: Page): Promise<void> {
  await Promise.all([page.waitForEvent('close'), page.getByRole('button', { name: 'Exit 3D' }).click()])
  // By then the main window shows its series again.
  await main.waitForTimeout(3000)
}

/** Turns the volume. Answers the time between two pictures, and the longest time for which the page did not react, in ms. */
async function turn(page: Page): Promise<{ readonly picture: number; readonly silence: number }> {
  await page.evaluate(() => {
    const { port1, port2 } = new MessageChannel()
    const probe = { pictures: 0, silence: 0, since: performance.now() }
    let last = performance.now()
    port1.onmessage = () => {
      probe.silence = Math.max(probe.silence, performance.now() - last)
      last = performance.now()
      port2.postMessage(null)
    }
    port2.postMessage(null)
    const { drawImage } = CanvasRenderingContext2D.prototype
    CanvasRenderingContext2D.prototype.drawImage = function (...drawn: unknown[]) {
      probe.pictures++
      ;(drawImage as (...all: unknown[]) => void).apply(this, drawn)
    }
    Object.assign(window, { probe3d: probe })
  })
  const { x, y, width, height } = (await page.locator('#volume3d-view').boundingBox())!
  await page.mouse.move(x + width / 3, y + height / 2)
  await page.mouse.down()
  for (let move = 0; move < MOVES; move++) {
    await page.mouse.move(x + width / 3 + move * 3, y + height / 2 + Math.sin(move / 5) * 30)
    await page.waitForTimeout(20)
  }
  const { pictures, silence, ms } = await page.evaluate(() => {
    const probe = (window as unknown as { probe3d: { pictures: number; silence: number; since: number } }).probe3d
    return { ...probe, ms: performance.now() - probe.since }
  })
  await page.mouse.up()
  return { picture: ms / pictures, silence }
}

export function benchVolume3d(): Promise<Figure[]> {
  return withFolder(async (folder) => {
    await writeCtSeries(folder, SLICES)
    return inOrvelle(folder, async (main) => {
      await main.evaluate((slices) => probe.allRead(slices), SLICES)
      await main.waitForTimeout(1000)
      const { page, ms } = await openVolume(main)
      const { picture, silence } = await turn(page)
      const start = performance.now()
      await page.locator('.viewport-element canvas[aria-busy=false]').waitFor()
      const fine = performance.now() - start
      await closeVolume(main, page)
      const first = await settledMemory(main)
      for (let time = 1; time < TIMES; time++) await closeVolume(main, (await openVolume(main)).page)
      return [
        { name: `${SLICES} slices in the round`, unit: 'ms', value: ms },
        { name: 'a picture while it turns', unit: 'ms', value: picture },
        { name: 'the page silent meanwhile', unit: 'ms', value: silence },
        { name: 'the finest picture after that', unit: 'ms', value: fine },
        { name: `memory after ${TIMES} times`, unit: 'MB', value: await settledMemory(main), baseline: { name: 'after the first', value: first } },
      ]
    })
  })
}
