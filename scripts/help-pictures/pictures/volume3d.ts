import type { Page } from 'playwright-core'
import { around, drag, type Picture } from '../picture.ts'

const OPEN = /^Open 3D/
const SIZE = { width: 900, height: 640 }
const view = (page: Page) => page.locator('#volume3d-view')
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name }).first()

/** Waits until the picture has its full resolution. */
const untilFine = async (page: Page) => {
  await page.waitForTimeout(300)
  await page.locator('.viewport-element canvas[aria-busy=false]').waitFor()
}

async function untilShown(page: Page): Promise<void> {
  await page.setViewportSize(SIZE)
  const question = page.getByRole('button', { name: 'Open normal' })
  await Promise.race([question.waitFor(), page.getByText('3D', { exact: true }).waitFor()])
  if (await question.isVisible()) await question.click()
  await page.getByText('3D', { exact: true }).waitFor()
  await untilFine(page)
}

/** Turns the volume a little to the side. */
async function turn(page: Page): Promise<void> {
  await drag(page, view(page), [[0.5, 0.5], [0.42, 0.54]])
  await untilFine(page)
}

/** Runs in the worker that cuts the volume, and stops it halfway. Otherwise it would be done before the picture is taken. */
function stopHalfway(): void {
  const tell = postMessage
  globalThis.postMessage = (message: { readonly type: string; readonly share?: number }, ...more: unknown[]) => {
    tell(message, ...(more as []))
    while (message.type === 'cutting' && message.share! > 0.3);
  }
}

export const VOLUME3D_PICTURES: Readonly<Record<string, Picture>> = {
  '3d/3d-window-vr.png': {
    exam: 'head',
    window: OPEN,
    show: async (page) => {
      await untilShown(page)
      await turn(page)
    },
  },
  '3d/3d-toolbar-detail.png': {
    exam: 'mr',
    window: OPEN,
    show: async (page) => {
      await untilShown(page)
      await page.setViewportSize({ ...SIZE, width: 700 })
      return around([page.getByRole('toolbar'), page.getByRole('group', { name: 'Tuning' })], 4)
    },
  },
  '3d/3d-views-menu.png': {
    exam: 'head',
    window: OPEN,
    show: async (page) => {
      await untilShown(page)
      await button(page, 'Snap to anatomical view').click()
      return around([button(page, 'Snap to anatomical view'), page.getByRole('menu')], 12)
    },
  },
  '3d/3d-scalpel-cut.png': {
    exam: 'mr',
    window: OPEN,
    show: async (page) => {
      await untilShown(page)
      await button(page, 'Cut plane').click()
      await drag(page, view(page), [[0.5, 0.5], [0.5, 0.51]])
      await button(page, 'Rotate').click()
      await drag(page, view(page), [[0.5, 0.3], [0.4, 0.62]])
      await untilFine(page)
      return around([view(page)])
    },
  },
  '3d/3d-freehand-scalpel-draw.png': {
    exam: 'head',
    window: OPEN,
    show: async (page) => {
      await untilShown(page)
      await button(page, 'Scalpel (freehand cut)').click()
      await drag(page, view(page), LOOP, true)
      return around([view(page)])
    },
  },
  '3d/3d-freehand-scalpel-progress.png': {
    exam: 'head',
    window: OPEN,
    show: async (page) => {
      await untilShown(page)
      await button(page, 'Scalpel (freehand cut)').click()
      await drag(page, view(page), LOOP, true)
      await Promise.all(page.workers().map((worker) => worker.evaluate(stopHalfway)))
      await page.mouse.up()
      await page.getByText('Applying cut').waitFor()
      await page.waitForTimeout(1000)
      return around([view(page)])
    },
  },
  '3d/3d-freehand-scalpel.png': {
    exam: 'head',
    window: OPEN,
    show: async (page) => {
      await untilShown(page)
      await button(page, 'Scalpel (freehand cut)').click()
      await drag(page, view(page), LOOP)
      await page.waitForTimeout(1500)
      await button(page, 'Rotate').click()
      await turn(page)
      return around([view(page)])
    },
  },
  '3d/3d-measure-arrow.png': {
    exam: 'head',
    window: OPEN,
    show: async (page) => {
      await untilShown(page)
      await button(page, /^Arrow/).click()
      await drag(page, view(page), [[0.7, 0.36], [0.585, 0.56]])
      await page.getByRole('textbox').fill('Orbita')
      await page.keyboard.press('Enter')
      await page.waitForTimeout(500)
      return around([view(page)])
    },
  },
}

/** A loop around the left side of the crown. */
const LOOP = [[0.5, 0.06], [0.66, 0.06], [0.66, 0.34], [0.56, 0.36], [0.5, 0.3], [0.5, 0.08]] as const
