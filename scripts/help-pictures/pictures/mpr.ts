import type { Locator, Page } from 'playwright-core'
import { around, press, type Picture, type Place } from '../picture.ts'

const OPEN = /^Open MPR/
/** In a wider window the texts would be too small to read in the help. */
const SIZE = { width: 1000, height: 640 }
const planeOf = (page: Page, plane: string): Locator => page.locator(`[data-plane=${plane}]`)
const toolbar = (page: Page) => page.getByRole('toolbar')

async function untilBuilt(page: Page): Promise<void> {
  await page.setViewportSize(SIZE)
  await planeOf(page, 'axial').waitFor()
  await page.waitForFunction(() => !/(Building|Loading) volume/.test(document.body.innerText))
  await page.waitForTimeout(1000)
}

/** Moves all planes through the bleeding, by a press on it in the coronal and one in the axial plane. */
async function goToBleeding(page: Page, inCoronal: Place = [0.59, 0.29], inAxial: Place = [0.58, 0.57]): Promise<void> {
  await untilBuilt(page)
  await press(page, planeOf(page, 'coronal'), inCoronal)
  await press(page, planeOf(page, 'axial'), inAxial)
  await page.mouse.move(5, 635)
  await page.waitForTimeout(1000)
}

export const MPR_PICTURES: Readonly<Record<string, Picture>> = {
  'mpr/mpr-load-progress.png': {
    exam: 'head',
    window: OPEN,
    show: async (page) => {
      await page.setViewportSize(SIZE)
      // The loading is slowed down, because it would be over before the picture is taken.
      const session = await page.context().newCDPSession(page)
      await session.send('Emulation.setCPUThrottlingRate', { rate: 8 })
      const text = page.getByText(/^Loading volume/)
      await text.waitFor()
      return around([text, page.getByRole('button', { name: 'Cancel' })], 16)
    },
  },
  'mpr/mpr-layout-toolbar-open.png': {
    exam: 'head',
    window: OPEN,
    show: async (page) => {
      await goToBleeding(page)
      await page.getByRole('button', { name: 'MPR layout' }).click()
      // In another language the next button is under the pointer, and would show its tooltip.
      await page.mouse.move(900, 400)
      return around([page.getByRole('button', { name: 'MPR layout' }), page.getByRole('menu')], 20)
    },
  },
  'mpr/mpr-layout-1x3.png': {
    exam: 'head',
    window: OPEN,
    show: async (page) => {
      await untilBuilt(page)
      await page.getByRole('button', { name: 'MPR layout' }).click()
      await page.getByRole('menuitemradio', { name: '3 columns' }).click()
      await goToBleeding(page, [0.65, 0.39], [0.65, 0.54])
    },
  },
  'mpr/mpr-toolbar-detail.png': {
    exam: 'head',
    window: OPEN,
    show: async (page) => {
      await untilBuilt(page)
      return around([toolbar(page)], 4)
    },
  },
  'mpr/mpr-crosshair-handles.png': {
    exam: 'head',
    window: OPEN,
    show: async (page) => {
      await goToBleeding(page)
      await planeOf(page, 'sagittal').hover({ position: { x: 200, y: 200 } })
      await page.waitForTimeout(500)
      return around([planeOf(page, 'sagittal')])
    },
  },
}

/** The picture of the README, which shows at a glance what the program is for. */
export const README_PICTURE: Picture = {
  exam: 'head',
  window: OPEN,
  show: async (page) => {
    await goToBleeding(page)
    await page.setViewportSize({ width: 1280, height: 800 })
    await page.getByRole('button', { name: 'Show 3D panel' }).click()
    await page.waitForTimeout(5000)
    await page.mouse.move(900, 400)
    await page.mouse.down()
    await page.mouse.move(810, 430, { steps: 6 })
    await page.mouse.up()
    await page.mouse.move(5, 795)
    await page.waitForTimeout(5000)
  },
}
