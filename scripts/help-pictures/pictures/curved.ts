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

/** Along the bend of the back. */
const drawLine = (page: Page) =>
  press(page, page.locator('[data-plane=coronal]'), [0.57, 0.12], [0.58, 0.3], [0.5, 0.5], [0.4, 0.7], [0.38, 0.87])

export const CURVED_PICTURES: Readonly<Record<string, Picture>> = {
  'curved/curved-mpr-overview.png': {
    exam: 'back',
    window: OPEN,
    show: async (page) => {
      await untilBuilt(page)
      await drawLine(page)
      await button(page, 'Correct curve').click()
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
      return around([page.getByRole('toolbar')])
    },
  },
}
