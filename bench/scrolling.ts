/** Slices a second under the wheel: right after opening, and again over the same slices. */
import type { Page } from 'playwright-core'
import { writeCtSeries } from './ct-series.ts'
import type { Figure } from './figure.ts'
import { inBareToolkit, inOrvelle, sizeOfImage } from './viewing.ts'
import { withFolder } from './with-folder.ts'

const SLICES = 200
/** In turns, so that whatever else the machine does hits both. */
const TURNS = 5
const SLICES_PER_TURN = 35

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
        for (let turn = 0; turn < TURNS; turn++) {
          speeds.push(await scroll(orvelle, SLICES_PER_TURN, -1))
          bareSpeeds.push(await scroll(bare, SLICES_PER_TURN, -1))
        }
        const figure = (name: string, value: number, than: number) => ({ name, value, unit: 'slices/s', baseline: { name: 'bare toolkit', value: than } })
        return [figure('scrolling, uncached', first, firstBare), figure('scrolling, cached', Math.max(...speeds), Math.max(...bareSpeeds))]
      })
    })
  })
}
