import type { Page } from 'playwright-core'
import { around, drag, type Picture } from '../picture.ts'

export const cellOf = (page: Page, number = 1) => page.getByRole('region', { name: `Viewport ${number}` })
const imageOf = (page: Page, number = 1) => cellOf(page, number).locator('.ov-stack-viewport')
const stripOf = (page: Page) => page.getByRole('toolbar', { name: 'Viewport tools' })
const layouts = (page: Page) => page.getByRole('toolbar', { name: 'Viewport layout' })

const openSection = (page: Page, name: string) => stripOf(page).getByRole('button', { name, exact: true }).click()
const choose = (page: Page, tool: RegExp) => stripOf(page).getByRole('button', { name: tool }).click()

/** Scrolls the cell to the slice of this number. */
export async function showSlice(page: Page, number: number, cell = 1): Promise<void> {
  await cellOf(page, cell).click({ position: { x: 200, y: 40 } })
  const bar = cellOf(page, cell).getByRole('slider', { name: 'Slice scroller' })
  for (;;) {
    const steps = number - Number(await bar.getAttribute('aria-valuenow'))
    if (steps === 0) break
    await cellOf(page, cell).press('Enter')
    for (let step = 0; step < Math.abs(steps); step++) await page.keyboard.press(steps > 0 ? 'ArrowDown' : 'ArrowUp')
    // A slow machine shows the last slice a little after the last key.
    await page.waitForTimeout(500)
  }
  await cellOf(page, cell).getByText(`Slice ${number} /`).first().waitFor()
  // A ring would show where the keys go.
  await page.evaluate(() => (document.activeElement as HTMLElement | null)?.blur())
}

/** This slice shows the bleeding and the ventricles beside it. */
const SLICE = 103
/** The region of grey matter there, by whose values the help explains regions. */
const REGION = [[0.36, 0.585], [0.4, 0.65]] as const

/** A letter of the sides stands at the very edge of the tools. */
const WITHOUT_EDGE_PX = -4

export const UI_PICTURES: Readonly<Record<string, Picture>> = {
  'ui/01-start-screen.png': {
    show: async (page) => {
      await page.getByRole('button', { name: 'Open folder' }).waitFor()
      // The splash screen covers the window for up to three seconds.
      await page.waitForTimeout(3000)
    },
  },
  'ui/02-series-list.png': {
    exam: 'heads',
    show: async (page) => {
      await page.getByRole('status', { name: 'All slices loaded' }).nth(3).waitFor()
      const area = await around([page.getByRole('navigation'), page.getByRole('complementary', { name: 'Studies' })])
      return async () => {
        const box = await area()
        return { ...box, height: Math.min(box.height, 400) }
      }
    },
  },
  'ui/02-tool-strip-measure.png': {
    exam: 'head',
    show: async (page) => {
      await showSlice(page, SLICE)
      await openSection(page, 'Measure')
      await page.mouse.move(900, 400)
      return around([stripOf(page)], WITHOUT_EDGE_PX)
    },
  },
  'ui/02-style-panel.png': {
    exam: 'head',
    show: async (page) => {
      await showSlice(page, SLICE)
      await openSection(page, 'Style')
      await page.mouse.move(900, 400)
      return around([stripOf(page)], WITHOUT_EDGE_PX)
    },
  },
  'ui/03-measurements.png': {
    exam: 'head',
    show: async (page) => {
      await showSlice(page, SLICE)
      await openSection(page, 'Measure')
      await choose(page, /^Bidirectional/)
      await drag(page, imageOf(page), [[0.64, 0.512], [0.64, 0.663]])
      // The width is only a proposal. Its ends belong to the edge, where the bleeding is widest.
      await drag(page, imageOf(page), [[0.596, 0.5875], [0.585, 0.566]])
      await drag(page, imageOf(page), [[0.684, 0.566], [0.6915, 0.566]])
      await choose(page, /^Length/)
      await drag(page, imageOf(page), [[0.288, 0.744], [0.7085, 0.744]])
      await openSection(page, 'Shapes')
      await choose(page, /^Ellipse/)
      await drag(page, imageOf(page), REGION)
      await openSection(page, 'Note')
      await choose(page, /^Arrow/)
      await drag(page, imageOf(page), [[0.8, 0.25], [0.665, 0.535]])
      await page.getByRole('textbox').fill('ICH')
      await page.keyboard.press('Enter')
      await page.mouse.move(1200, 760)
      return around([cellOf(page)])
    },
  },
  'ui/03-roi-histogram.png': {
    exam: 'head',
    show: async (page) => {
      await showSlice(page, SLICE)
      await openSection(page, 'Shapes')
      await choose(page, /^Ellipse/)
      await drag(page, imageOf(page), REGION)
      await page.getByRole('button', { name: 'Show details panel' }).click()
      const title = page.getByText('Region histogram')
      await title.scrollIntoViewIfNeeded()
      await page.waitForTimeout(500)
      return around([title.locator('..')], 4)
    },
  },
  'ui/04-export-dialog.png': {
    exam: 'head',
    show: async (page) => {
      await showSlice(page, SLICE)
      await page.getByRole('button', { name: 'Export', exact: true }).click()
      const dialog = page.getByRole('dialog', { name: 'Export' })
      await dialog.waitFor()
      return around([dialog], 24)
    },
  },
  'ui/05-layout-2x2.png': {
    exam: 'heads',
    show: async (page) => {
      await page.getByRole('button', { name: 'Four-up grid' }).click()
      await cellOf(page, 4).getByText('Slice').first().waitFor()
      await showSlice(page, 17, 4)
      await showSlice(page, 22, 3)
      await showSlice(page, 96, 2)
      await showSlice(page, SLICE)
      await page.getByRole('button', { name: 'Reference lines' }).click()
      await page.waitForTimeout(1500)
      return around([layouts(page).getByRole('button').first(), cellOf(page, 1), cellOf(page, 4)])
    },
  },
  'layout-toolbar-mpr-3d-icons.png': {
    exam: 'head',
    isDense: true,
    show: (page) => around([layouts(page).getByRole('button').first(), layouts(page).getByRole('button').last()], 6),
  },
}
