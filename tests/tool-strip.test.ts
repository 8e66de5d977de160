/** The strip of tools in a cell, used with the mouse and with the keyboard, in wide and in narrow cells. */
import type { Locator, Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { makeDicom } from './dicom/make-dicom.ts'
import { fillCells } from './open-series.ts'
import { eventually, startProgram, type RunningProgram } from './start-program.ts'

const SIZE = 32
/** The image has an upright stripe for each value. */
const VALUES = [-50, 0, 20, 40, 60, 80, 100, 1000]

let program: RunningProgram
let page: Page
let strip: Locator

const button = (name: string | RegExp) => strip.getByRole('button', { name, exact: true })
const layout = (name: string) => page.getByRole('button', { name }).click()
const isPressed = (name: string | RegExp) => eventually(`${name} in use`, async () => (await button(name).getAttribute('aria-pressed')) === 'true')
const isGone = (shown: Locator) => shown.waitFor({ state: 'detached' })

/** The greys in the middle of each stripe, or at the same distances down a column. */
const greys = (along: 'columns' | 'rows' = 'columns') =>
  page.evaluate(
    ([axis, count]) => {
      const canvas = document.querySelector<HTMLCanvasElement>('.ov-stack-viewport canvas')
      if (!canvas) return undefined
      const side = Math.min(canvas.width, canvas.height)
      return Array.from({ length: count }, (_, stripe) => {
        const offset = ((stripe + 0.5) / count - 0.5) * side
        const [x, y] = axis === 'columns' ? [offset, 0] : [0, offset]
        return canvas.getContext('2d')!.getImageData(canvas.width / 2 + x, canvas.height / 2 + y, 1, 1).data[0]!
      })
    },
    [along, VALUES.length] as const,
  )
/** The toolkit takes the greys from a table, so they may be wrong by up to two of 255 steps. */
const shows = (wanted: readonly number[], along?: 'rows') =>
  eventually(`the greys ${wanted.join()}`, async () => (await greys(along))?.every((grey, at) => Math.abs(grey - wanted[at]!) <= 2))

const WHOLE = VALUES.map((value) => Math.min(255, Math.max(0, ((value + 360) / 800) * 255)))
const BRAIN = [0, 0, 64, 128, 191, 255, 255, 255]

beforeAll(async () => {
  const stripes = (offset: number) => ({ pixel: (x: number) => offset + VALUES[Math.floor(x / 4)]! })
  const shape = { Rows: SIZE, Columns: SIZE, WindowCenter: 40, WindowWidth: 800 }
  program = await startProgram({ files: {
    CT: makeDicom({ ...shape, SeriesDescription: 'Stripes', RescaleSlope: 1, RescaleIntercept: -1000 }, stripes(1000)),
    MR: makeDicom({ ...shape, SeriesDescription: 'Knee', Modality: 'MR', SeriesNumber: 2 }, stripes(50)),
    Plain: makeDicom({ Rows: SIZE, Columns: SIZE, SeriesDescription: 'Hip', Modality: 'MR', SeriesNumber: 3 }, stripes(50)),
    // Its first slice is empty.
    ...Object.fromEntries([1, 2].map((slice) => [`PET${slice}`, makeDicom({
      ...shape, SeriesDescription: 'Uptake', Modality: 'PT', SeriesNumber: 4, InstanceNumber: slice, ImagePositionPatient: [0, 0, slice],
      RescaleSlope: 0.1, RescaleIntercept: 0, WindowCenter: 10, WindowWidth: 20,
    }, { pixel: (x) => (slice === 2 && x > 8 ? 1024 : 0) })])),
  } })
  page = program.page
  await page.setViewportSize({ width: 1280, height: 800 })
  strip = page.getByRole('toolbar', { name: 'Viewport tools' })
  await page.getByText('Patients: 1').waitFor()
})

afterAll(() => program?.close())

beforeEach(async () => {
  await layout('Single viewport')
  await page.getByText('#2 Knee').click()
  await page.getByText('#1 Stripes').click()
  await shows(WHOLE)
})

it('shows brain between 0 and 80 HU, keeps windows under a name and finds the way back', async () => {
  await button('CT window presets').click()
  const presets = page.getByRole('dialog', { name: 'CT presets' })
  await presets.getByRole('button', { name: 'Brain' }).click()
  await shows(BRAIN)
  await page.getByText('WL: 40 · WW: 80').waitFor()
  // Stands for a preset that another window saves meanwhile.
  await page.evaluate(() => localStorage.setItem('orvelle.ctWindowPresets.custom.v1', JSON.stringify([{ id: 'other', name: 'Liver', wl: 60, ww: 160 }])))
  await presets.getByRole('textbox').fill(' Stroke? ')
  await page.keyboard.press('Enter')
  await presets.getByRole('button', { name: 'Lung' }).click()
  await presets.getByRole('button', { name: 'Stroke? 40/80' }).click()
  await shows(BRAIN)
  await presets.getByRole('button', { name: 'Liver 60/160' }).waitFor()
  await presets.getByRole('button', { name: 'Cancel' }).click()
  await isGone(presets)
  await button('Reset window, zoom and pan to default').click()
  await shows(WHOLE)
  await isGone(button('Reset window, zoom and pan to default'))
})

it('takes the window from the values in a drawn rectangle', async () => {
  const image = (await page.locator('.ov-stack-viewport').boundingBox())!
  const side = Math.min(image.width, image.height)
  const at = (stripe: number, height: number) =>
    [image.x + image.width / 2 + (stripe / VALUES.length - 0.5) * side, image.y + image.height / 2 + (height - 0.5) * side] as const
  await page.getByRole('region', { name: 'Viewport 1' }).press('Enter')
  await page.keyboard.press('r')
  await page.mouse.move(...at(1.05, 0.4))
  await page.mouse.down()
  await page.mouse.move(...at(3.95, 0.6), { steps: 4 })
  await page.keyboard.press('Escape')
  await page.mouse.up()
  await shows(WHOLE)
  await page.mouse.move(...at(1.05, 0.4))
  await page.mouse.down()
  await page.mouse.move(...at(4.95, 0.6), { steps: 4 })
  await page.mouse.up()
  await page.getByText('WL: 30 · WW: 60').waitFor()
})

it('turns, mirrors and inverts', async () => {
  await button('Image').click()
  await button('Rotate 90° CW').click()
  await shows(WHOLE, 'rows')
  await button('Flip vertical').click()
  await shows(WHOLE.toReversed(), 'rows')
  await button('Negative').click()
  await isPressed('Negative (active)')
  await shows(WHOLE.toReversed().map((grey) => 255 - grey), 'rows')
  await button('Reset view').click()
  await shows(WHOLE)
  await isGone(button('Negative (active)'))
})

it('gives an MR image its own window back, and no presets', async () => {
  await page.getByText('#2 Knee').click()
  await page.getByText('WL: 40 · WW: 800').waitFor()
  expect(await button('CT window presets').count()).toBe(0)
  const image = (await page.locator('.ov-stack-viewport').boundingBox())!
  await button('Window / Level (left drag)').click()
  await page.mouse.move(image.x + image.width / 2, image.y + image.height / 2)
  await page.mouse.down()
  await page.mouse.move(image.x + image.width / 2 + 60, image.y + image.height / 2 + 30, { steps: 3 })
  await page.mouse.up()
  await isGone(page.getByText('WL: 40 · WW: 800'))
  await button('Window / level options').click()
  await page.getByRole('menuitem', { name: 'Reset window (DICOM)' }).click()
  await page.getByText('WL: 40 · WW: 800').waitFor()

  await page.getByText('#3 Hip').click()
  await page.getByText('MR · Hip').first().waitFor()
  await button('Window / level options').click()
  await page.getByRole('menuitem', { name: 'Reset window (DICOM)', disabled: true }).hover()
  await page.getByRole('tooltip').getByText('This image stores no window').waitFor()
  await page.keyboard.press('Escape')
})

it('widens the window of a PET by what the whole series holds, and gives it back on the way back', async () => {
  await page.getByText('#4 Uptake').click()
  await page.getByText('WL: 10 · WW: 20').waitFor()
  // What the whole series holds is known once all its slices are there.
  for (const [key, slice] of [['End', 2], ['Home', 1]] as const) {
    await page.keyboard.press(key)
    await page.getByText(`Slice ${slice} / 2`).waitFor()
  }
  const image = (await page.locator('.ov-stack-viewport').boundingBox())!
  const [x, y] = [image.x + image.width / 2, image.y + image.height / 2]
  await button('Window / Level (left drag)').click()
  for (const [from, to, width] of [[x, x + 100, 30], [x + 100, x, 20]] as const) {
    await page.mouse.move(from, y)
    await page.mouse.down()
    await page.mouse.move(to, y, { steps: 3 })
    await page.mouse.up()
    await page.getByText(`WL: 10 · WW: ${width}`).waitFor()
  }
})

it('obeys the keyboard alone', async () => {
  await page.locator('.ov-stack-viewport').click()
  await page.keyboard.press('p')
  await isPressed(/^Pixel probe/)
  await page.keyboard.press('?')
  const help = page.getByRole('dialog', { name: 'Keyboard shortcuts' })
  await help.getByText('Window from region').waitFor()
  await page.keyboard.press('b')
  await page.keyboard.press('?')
  await isGone(help)
  await isPressed(/^Pixel probe/)
  // The focus moves from the image past its bars into the strip.
  const hasFocus = () => button('Length (left drag, mm)').evaluate((element) => element === document.activeElement)
  for (let stop = 0; stop < 30 && !(await hasFocus()); stop++) await page.keyboard.press('Tab')
  await page.keyboard.press('Enter')
  await isPressed('Length (left drag, mm)')
})

it('opens beside the image in small cells, and makes way for it', async () => {
  const wide = await strip.boundingBox()
  await layout('Four-up grid')
  const measure = strip.getByRole('dialog', { name: 'Measure' })
  await page.keyboard.press('p')
  await measure.waitFor()
  await page.mouse.move(5, 5)
  await isGone(measure)
  await button('Measure').click()
  await page.keyboard.press('b')
  await page.mouse.move(5, 5)
  await isGone(measure)
  await button('Note').click()
  await button(/^Arrow/).click()
  const large = (await strip.getByRole('radio', { name: 'Large arrow' }).boundingBox())!
  // In steps as small as those of a slow hand on a screen that shows all larger.
  await page.mouse.move(large.x + 9, large.y + 9, { steps: 200 })
  await strip.getByRole('radio', { name: 'Large arrow' }).click()
  await page.mouse.move(5, 5)
  await isGone(strip.getByRole('dialog', { name: 'Note' }))
  await button('View').click()
  const view = strip.getByRole('dialog', { name: 'View' })
  await view.getByRole('button', { name: 'Window / level options' }).click()
  await page.getByRole('menuitemradio', { name: 'Window from region' }).click()
  await isPressed('Window / Level (left drag)')
  await page.mouse.move(5, 5)
  await isGone(view)
  await button('View').click()
  await button('CT window presets').click()
  await page.getByRole('button', { name: 'Brain' }).click()
  await button('Reset window, zoom and pan to default').click()
  expect(await view.isVisible()).toBe(true)
  const { x, y, width } = (await page.locator('.ov-stack-viewport').first().boundingBox())!
  await page.mouse.click(x + width - 40, y + 40)
  await isGone(view)
  await button('Measure').click()
  await button(/^Length/).click()
  // The panel closes while the pointer is still on it.
  await page.mouse.move(x + width - 40, y + 40, { steps: 20 })
  await isGone(measure)
  await layout('Single viewport')
  await expect.poll(() => strip.boundingBox()).toEqual(wide)
})

it('draws where the pointer is after a key, though a panel opens there, and draws nothing with a click that only closes one', async () => {
  await layout('Two viewports side by side')
  const image = page.locator('.ov-stack-viewport').first()
  const drawn = () => image.locator('.svg-layer').getByText(/^HU: |mm$/).allTextContents()
  const { x, y, width } = (await image.boundingBox())!
  await button('Measure').click()
  const panel = (await strip.getByRole('dialog', { name: 'Measure' }).boundingBox())!
  await page.keyboard.press('Escape')
  // This is where the panel has the button that deletes all measurements.
  for (const share of [0.4, 0.7]) {
    await page.mouse.move(panel.x + panel.width * share, panel.y + panel.height * 0.72, { steps: 3 })
    await page.keyboard.press('p')
    await strip.getByRole('dialog', { name: 'Measure' }).waitFor()
    await page.mouse.down()
    await page.mouse.up()
    await isGone(strip.getByRole('dialog'))
  }
  await expect.poll(async () => (await drawn()).length).toBe(2)

  await button('Measure').click()
  await button(/^Length/).click()
  // What the user wants to measure lies under the panel.
  await page.mouse.move(panel.x + 20, panel.y + panel.height - 20, { steps: 5 })
  await page.mouse.down()
  await page.mouse.move(panel.x + 80, panel.y + panel.height - 20, { steps: 3 })
  await page.mouse.up()
  await expect.poll(async () => (await drawn()).length).toBe(3)
  await button('View').click()
  await page.mouse.click(x + width * 0.6, y + 100)
  // The toolkit waits this long for a double click.
  await page.waitForTimeout(450)
  await page.mouse.move(x + width * 0.8, y + 200, { steps: 3 })
  expect(await drawn()).toHaveLength(3)
  await page.mouse.down()
  await page.mouse.move(x + width * 0.6, y + 200, { steps: 3 })
  await page.mouse.up()
  await expect.poll(async () => (await drawn()).length).toBe(4)
})

it('closes a menu with the tap of a finger on the image, too, and begins to draw only with the next one', async () => {
  const image = (await page.locator('.ov-stack-viewport').first().boundingBox())!
  const screen = await page.context().newCDPSession(page)
  const [x, y] = [image.x + image.width / 2, image.y + image.height / 4]
  const drag = async (px: number) => {
    for (const [type, ...at] of [['touchStart', x], ['touchMove', x + px], ['touchEnd']] as const) {
      await screen.send('Input.dispatchTouchEvent', { type, touchPoints: at.map((left) => ({ x: left, y })) })
    }
  }
  const drawn = page.locator('.svg-layer').getByText(/^L: /)
  await page.keyboard.press('b')
  await page.getByRole('button', { name: 'Open', exact: true }).click()
  const menu = page.getByRole('menu')
  await menu.waitFor()
  await drag(0)
  await isGone(menu)
  await drag(80)
  await expect.poll(() => drawn.count()).toBe(1)
})

it('draws at the foot of a low cell, where the bars come only at the very edge while a tool that draws is in hand', async () => {
  await layout('Four-up grid')
  await fillCells(page, ['Uptake'])
  const cell = page.getByRole('region', { name: 'Viewport 1' })
  await cell.getByText('Slice 1 / 2').waitFor()
  const { y, height } = (await cell.locator('.ov-stack-viewport').boundingBox())!
  const next = (await cell.getByRole('button', { name: 'Next slice' }).boundingBox())!
  const [column, row] = [next.x + next.width / 2, y + height - 24]
  await page.keyboard.press('b')
  await page.mouse.move(column, y + height / 2, { steps: 3 })
  await page.mouse.move(column, row, { steps: 3 })
  await page.mouse.down()
  await page.mouse.move(column + 60, row, { steps: 3 })
  await page.mouse.up()
  await cell.locator('.svg-layer').getByText(/^L: /).waitFor()
  // Whoever aims at a button that he does not see yet may come out a little above its middle.
  await page.mouse.move(column, next.y + next.height / 2 - 4, { steps: 3 })
  await page.mouse.click(column, row)
  await cell.getByText('Slice 2 / 2').waitFor()
  await page.mouse.move(column, y + height / 2, { steps: 3 })
  const screen = await page.context().newCDPSession(page)
  const previous = (await cell.getByRole('button', { name: 'Previous slice' }).boundingBox())!
  for (const [x, at] of [[column, y + height - 4], [previous.x + previous.width / 2, row]] as const) {
    await screen.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [{ x, y: at }] })
    await screen.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
  }
  await cell.getByText('Slice 1 / 2').waitFor()
  // The drawing comes a frame after the number.
  await cell.locator('.svg-layer').getByText(/^L: /).first().waitFor()
  expect(await cell.locator('.svg-layer').getByText(/^L: /).count()).toBe(1)
})
