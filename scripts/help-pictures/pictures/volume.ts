import type { Locator, Page } from 'playwright-core'
import { HEAD_CT } from '../exams.ts'
import { bleeding } from '../phantom.ts'
import { around, type Area, type Picture } from '../picture.ts'
import { cellOf, showSlice } from './ui.ts'

/** The bleeding in the head: the slice in which it is largest, and its middle there in pixels of the image. */
const MIDDLE = 103
const [COLUMN, ROW] = [168, 149]

type Pixel = readonly [column: number, row: number]

const opener = (page: Page) => page.getByRole('button', { name: 'Volume Measurement' })
const panelOf = (page: Page) => page.getByRole('dialog', { name: 'Volume Measurement' })
const totalOf = (page: Page) => page.locator('[data-qa=total-volume]')
const button = (page: Page, name: string | RegExp): Locator => panelOf(page).getByRole('button', { name }).first()
const choice = (page: Page, name: string): Locator => panelOf(page).getByRole('radio', { name, exact: true })

/** Opens the panel and moves it to the side where it does not cover the bleeding. */
async function openPanel(page: Page): Promise<void> {
  await opener(page).click()
  const { x, y } = (await panelOf(page).boundingBox())!
  await page.mouse.move(x + 120, y + 12)
  await page.mouse.down()
  await page.mouse.move(x - 360, y + 52, { steps: 6 })
  await page.mouse.up()
}

async function start(page: Page, method: 'abc' | 'slice' | 'auto', slice = MIDDLE): Promise<void> {
  await showSlice(page, slice)
  await openPanel(page)
  await panelOf(page).getByRole('button', { name: 'Start' }).nth(['abc', 'slice', 'auto'].indexOf(method)).click()
}

const placeOf = (page: Page, pixel: Pixel) =>
  page.locator('[data-qa="lesions"] > g').first().evaluate((drawn: SVGGElement, [x, y]) => {
    const { x: left, y: top } = new DOMPoint(x, y).matrixTransform(drawn.getScreenCTM()!)
    return [left, top] as const
  }, pixel)

async function draw(page: Page, ...pixels: readonly Pixel[]): Promise<void> {
  const [first, ...rest] = await Promise.all(pixels.map((pixel) => placeOf(page, pixel)))
  await page.mouse.move(...first!)
  await page.mouse.down()
  for (const place of rest) await page.mouse.move(...place, { steps: 3 })
  await page.mouse.up()
  await page.waitForTimeout(450)
}

const isInBleeding = ([column, row]: Pixel, slice: number) => {
  const { from: [x, y, z], mm, sliceMm } = HEAD_CT
  return bleeding(x + mm * column, y + mm * row, z + sliceMm * (slice - 1)) < 0
}

/** The edge of the bleeding in this slice, so that the pictures show the volume that a careful hand would find. */
function outline(slice: number): readonly Pixel[] {
  return Array.from({ length: 33 }, (_, step) => {
    const angle = (step * Math.PI) / 16
    const away = (far: number) => [COLUMN + far * Math.cos(angle), ROW + far * Math.sin(angle)] as const
    let far = 25
    while (!isInBleeding(away(far), slice)) far -= 0.1
    return away(far)
  })
}

async function outlineSlices(page: Page, ...slices: readonly number[]): Promise<void> {
  await start(page, 'slice', slices[0])
  await choice(page, 'Pen').click()
  for (const slice of slices) {
    await showSlice(page, slice)
    await draw(page, ...outline(slice))
  }
}

async function saveLesion(page: Page): Promise<void> {
  await outlineSlices(page, 97, 100, MIDDLE, 106, 109, 111)
  await button(page, /^Accept all filled-in slices/).click()
  await button(page, 'Save result').click()
  await page.getByRole('button', { name: 'Saved 1' }).waitFor()
  // The name is the same in all languages.
  const name = panelOf(page).getByRole('textbox', { name: 'Name' })
  await name.fill('ICH')
  await name.blur()
}

async function openSaved(page: Page): Promise<void> {
  await button(page, 'Close').click()
  await page.getByRole('button', { name: 'Saved 1' }).click()
}

/** The part of the page that shows the bleeding and its surroundings. */
const aroundBleeding = (page: Page): Area => async () => {
  const [left, top] = await placeOf(page, [COLUMN - 50, ROW - 40])
  const [right, bottom] = await placeOf(page, [COLUMN + 40, ROW + 40])
  return { x: left, y: top, width: right - left, height: bottom - top }
}

/** The small drawings of the steps move, and would be caught half drawn. Their letters come last. */
const areDrawingsWhole = () => [...document.querySelectorAll('section svg text')].every((letter) => {
  let part: Element | null = letter
  while (part && getComputedStyle(part).opacity === '1') part = part.parentElement
  return part === null
})

export const VOLUME_PICTURES: Readonly<Record<string, Picture>> = {
  'volume/vol-button.png': {
    exam: 'head',
    isDense: true,
    show: async (page) => {
      await showSlice(page, MIDDLE)
      return around([opener(page)], 12)
    },
  },
  'volume/vol-panel-methods.png': {
    exam: 'head',
    isDense: true,
    show: async (page) => {
      await opener(page).click()
      return around([panelOf(page)], 8)
    },
  },
  'volume/vol-spacing.png': {
    exam: 'head',
    isDense: true,
    show: async (page) => {
      await opener(page).click()
      return around([panelOf(page).getByText('Slice thickness is good').locator('..')], 2)
    },
  },
  'volume/vol-abc-steps.png': {
    exam: 'head',
    isDense: true,
    show: async (page) => {
      // The page must be high enough for all steps of the panel.
      await page.setViewportSize({ width: 1280, height: 1100 })
      await start(page, 'abc')
      await button(page, 'Draw A diameter').click()
      await panelOf(page).getByText('Draw on the image').waitFor()
      await draw(page, [168, 130], [168, 169])
      await draw(page, [152.5, 146], [184, 146])
      // These two slices still show a trace of the bleeding.
      await showSlice(page, 96)
      await button(page, /^First slice/).click()
      await showSlice(page, 112)
      await button(page, /^Last slice/).click()
      await page.mouse.move(5, 1095)
      const area = await around(await panelOf(page).locator('section', { has: page.getByRole('heading', { name: /^[ABC] · / }) }).all(), 2)
      return async () => {
        await page.waitForFunction(areDrawingsWhole)
        return area()
      }
    },
  },
  'volume/vol-slice-tools.png': {
    exam: 'head',
    isDense: true,
    show: async (page) => {
      await outlineSlices(page, MIDDLE)
      return around([choice(page, 'Pen'), choice(page, 'Brush'), choice(page, 'Edge snap')], 4)
    },
  },
  'volume/vol-slice-ghost.png': {
    exam: 'head',
    show: async (page) => {
      await outlineSlices(page, 100, 106)
      await showSlice(page, MIDDLE)
      await page.locator('[data-takes="ghost"]').waitFor()
      return aroundBleeding(page)
    },
  },
  'volume/vol-slice-nav.png': {
    exam: 'head',
    show: async (page) => {
      await outlineSlices(page, 102, 105)
      return around([totalOf(page)], 8)
    },
  },
  'volume/vol-auto-wizard.png': {
    exam: 'head',
    show: async (page) => {
      await start(page, 'auto')
      await button(page, 'Select seed').click()
      await draw(page, [COLUMN, ROW])
      await panelOf(page).getByText('Live preview').waitFor()
      await page.waitForTimeout(1000)
      return around([cellOf(page)])
    },
  },
  'volume/vol-result-card.png': {
    exam: 'head',
    isDense: true,
    show: async (page) => {
      await saveLesion(page)
      const card = page.locator('[data-qa=saved-result]')
      await card.scrollIntoViewIfNeeded()
      await page.mouse.move(5, 795)
      await page.waitForTimeout(500)
      return around([card])
    },
  },
  'volume/vol-saved-list.png': {
    exam: 'head',
    isDense: true,
    show: async (page) => {
      await saveLesion(page)
      await openSaved(page)
      return around([page.getByRole('dialog', { name: 'Saved lesions' })], 8)
    },
  },
  'volume/vol-reformat-overlay.png': {
    exam: 'head',
    show: async (page) => {
      await saveLesion(page)
      await openSaved(page)
      await cellOf(page).getByRole('radio', { name: /^Coronal/ }).click()
      await cellOf(page).getByText('/ 256').first().waitFor()
      await page.getByRole('dialog', { name: 'Saved lesions' }).getByRole('button', { name: /^ICH/ }).click()
      await page.waitForTimeout(3000)
      return around([cellOf(page)])
    },
  },
}
