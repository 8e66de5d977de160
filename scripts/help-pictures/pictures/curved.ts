import type { Page } from 'playwright-core'
import { around, press, type Picture } from '../picture.ts'

const OPEN = /^Open curved/
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })

async function untilBuilt(page: Page): Promise<void> {
  await page.locator('[data-plane]').first().waitFor()
  await page.waitForFunction(() => !/(Building|Loading) volume/.test(document.body.innerText))
  await button(page, 'Got it').last().click()
  await page.waitForTimeout(1000)
}

const BEND = [[0.59, 0.13], [0.592, 0.24], [0.57, 0.34], [0.48, 0.5], [0.42, 0.64], [0.414, 0.74], [0.435, 0.86]] as const
/** Draws a line along the bent spine. */
const drawLine = (page: Page) =>
  press(page, page.locator('[data-plane=coronal]'), ...BEND)

export const CURVED_PICTURES: Readonly<Record<string, Picture>> = {
  'curved/curved-mpr-overview.png': {
    exam: 'back',
    window: OPEN,
    show: async (page) => {
      await untilBuilt(page)
      await drawLine(page)
      await button(page, 'Correct curve').click()
      // In this mode the line is shown too, beside the straightened image.
      await button(page, 'Draw').click()
      await page.mouse.move(5, 795)
      await page.waitForTimeout(2000)
    },
  },
  'curved/curved-mpr-draw.png': {
    exam: 'back',
    window: OPEN,
    show: async (page) => {
      await untilBuilt(page)
      await drawLine(page)
      return around([page.locator('[data-plane=coronal]')])
    },
  },
  'curved/curved-mpr-toolbar.png': {
    exam: 'back',
    window: OPEN,
    show: async (page) => {
      await untilBuilt(page)
      await page.setViewportSize({ width: 700, height: 640 })
      return around([page.getByRole('toolbar')], 4)
    },
  },
}
