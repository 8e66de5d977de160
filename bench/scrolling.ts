/** How many slices a second the wheel goes through: first over slices that are still unread, then over those that are in memory. */
import type { Page } from 'playwright-core'
import { writeCtSeries } from './ct-series.ts'
import type { Figure } from './figure.ts'
import { inBareToolkit, inOrvelle, sizeOfImage } from './viewing.ts'
import { withFolder } from './with-folder.ts'

const SLICES = 200
/** The two pages are measured in several short rounds, one after the other, so that other work of the machine slows down both. */
const ROUNDS = 5
const SLICES_PER_ROUND = 35

const scroll = (page: Page, slices: number, direction: 1 | -1) =>
  page.evaluate(([count, towards]) => probe.scroll(count, towards), [slices, direction] as const)

export function benchScrolling(): Promise<Figure[]> {
  return withFolder(async (folder) => {
    const files = await writeCtSeries(folder, SLICES)
    return inOrvelle(folder, async (orvelle) => {
      const first = await scroll(orvelle, SLICES - 1, 1)
      return inBareToolkit(files, await sizeOfImage(orvelle), async (bare) => {
        const firstBare = await scroll(bare, SLICES - 1, 1)
        const speeds: number[] = []
        const bareSpeeds: number[] = []
        for (let round = 0; round < ROUNDS; round++) {
          speeds.push(await scroll(orvelle, SLICES_PER_ROUND, -1))
          bareSpeeds.push(await scroll(bare, SLICES_PER_ROUND, -1))
        }
        const figure = (name: string, value: number, than: number) => ({ name, value, unit: 'slices/s', baseline: { name: 'bare toolkit', value: than } })
        return [figure('scrolling, uncached', first, firstBare), figure('scrolling, cached', Math.max(...speeds), Math.max(...bareSpeeds))]
      })
    })
  })
}
