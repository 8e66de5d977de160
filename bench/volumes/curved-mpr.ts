/** Curved MPR: how fast the straightened image follows while a point of its line is dragged. */
import type { Page } from 'playwright-core'
import { openWindow } from '../../tests/open-series.ts'
import { writeCtSeries } from '../ct-series.ts'
import type { Figure } from '../figure.ts'
import { inOrvelle } from '../viewing.ts'
import { withFolder } from '../with-folder.ts'

const SLICES = 300
const MOVES = 40
/** Points in the reference view, in shares of its size. The line goes to and fro, which makes it long. */
const LINE = [[0.2, 0.35], [0.8, 0.4], [0.2, 0.45], [0.8, 0.5], [0.2, 0.55], [0.8, 0.6]] as const

async function drawLine(page: Page): Promise<void> {
  await page.locator('[data-plane]').first().waitFor()
  await page.getByText('Building volume').waitFor({ state: 'detached' })
  await page.keyboard.press('Escape')
  const { x, y, width, height } = (await page.locator('[data-plane=coronal] canvas').first().boundingBox())!
  for (const [across, down] of LINE) await page.mouse.click(x + across * width, y + down * height)
  await page.getByRole('button', { name: 'Correct curve' }).click()
  await page.getByRole('button', { name: 'Draw', exact: true }).click()
}

/** How long it takes after each movement until the image is drawn, in ms. */
async function dragPoint(page: Page): Promise<number> {
  const { x, y } = (await page.locator('[data-point="2"]').boundingBox())!
  await page.mouse.move(x + 7, y + 7)
  await page.mouse.down()
  return page.evaluate(async ([left, top, moves]) => {
    const point = document.querySelector('[data-point="2"]')!
    const strip = document.querySelector<HTMLCanvasElement>('[data-view=coronal] canvas')!
    const start = performance.now()
    for (let move = 0; move < moves; move++) {
      point.dispatchEvent(new PointerEvent('pointermove', { pointerId: 1, clientX: left + move, clientY: top }))
      // After this wait the page has taken over the change.
      await Promise.resolve()
      strip.getContext('2d')!.getImageData(0, 0, 1, 1)
    }
    return (performance.now() - start) / moves
  }, [x, y, MOVES] as const).finally(() => page.mouse.up())
}

export function benchCurvedMpr(): Promise<Figure[]> {
  return withFolder(async (folder) => {
    await writeCtSeries(folder, SLICES)
    return inOrvelle(folder, async (main) => {
      await main.evaluate((slices) => probe.allRead(slices), SLICES)
      const page = await openWindow(main.getByRole('button', { name: /^Open curved/ }))
      await drawLine(page)
      const value = await dragPoint(page)
      const rows = (await page.getByText(/^Im: /).first().textContent())!.split('/')[1]
      return [{ name: `a step of a dragged line, ${rows} rows`, unit: 'ms', value }]
    })
  })
}
