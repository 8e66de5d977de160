/** Drawings stay as the user has made them, until he changes them himself or takes them back. */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { makeSeries } from './dicom/make-series.ts'
import { writeDicomFiles } from './dicom/write-files.ts'
import { openWindow, pauseIn } from './open-series.ts'
import { countRecoveries, crashGraphics, eventually, startProgram, type RunningProgram } from './start-program.ts'

/** The imaging toolkit takes presses that follow each other faster for a double click. */
const APART_MS = 450

let folder: string
let program: RunningProgram
let page: Page

const cell = (number: number) => page.getByRole('region', { name: `Viewport ${number}` })
const layout = (name: string) => page.getByRole('toolbar').getByRole('button', { name })
const open = async (series: string) => {
  await page.getByText(series).click()
  await cell(1).getByText('Slice 1').waitFor()
  // The number may be that of the picture that the cell shows until its own is there.
  await cell(1).locator('[data-qa=still-picture]').waitFor({ state: 'detached' })
}

type Point = readonly [number, number]

/** Drags the mouse between two points of the cell, given in shares of its size. */
async function drag(number: number, from: Point, to: Point): Promise<void> {
  const { x, y, width, height } = (await cell(number).locator('.ov-stack-viewport').boundingBox())!
  const at = (point: Point) => [x + point[0] * width, y + point[1] * height] as const
  await page.mouse.move(...at(from))
  await page.mouse.down()
  // Where the press lasts long, a movement makes it a drag, even one to the same place.
  if (String(from) !== String(to)) await page.mouse.move(...at(to), { steps: 4 })
  await page.mouse.up()
  await pauseIn(page, APART_MS)
}

/** Draws a length and the width across it. Answers the text beside them. */
async function measure(number: number, from: Point, to: Point): Promise<readonly string[]> {
  await cell(number).press('Enter')
  await page.keyboard.press('b')
  // In a small cell the tools of the section lie over the image.
  if (await strip().getByRole('dialog').isVisible()) await page.keyboard.press('Escape')
  await drag(number, from, to)
  return eventually('the measurement', async () => {
    const texts = await lengths(number)
    return texts.length > 0 ? texts : undefined
  })
}

/** The texts of the drawings in the cell. Those of the still picture that may cover it for a moment do not count. */
const lengths = (number: number) => cell(number).locator('.ov-stack-viewport .svg-layer').getByText(/^L: /).allTextContents()
const holds = (number: number, texts: readonly string[]) =>
  eventually(`${texts.join()} in cell ${number}`, async () => (await lengths(number)).join() === texts.join())

beforeAll(async () => {
  folder = await mkdtemp(path.join(tmpdir(), 'orvelle-drawings-'))
  const shape = { Rows: 64, Columns: 64, PixelSpacing: [1, 1] }
  await writeDicomFiles(path.join(folder, 'head'), makeSeries({ slices: 32 }, { ...shape, SeriesNumber: 1, SeriesDescription: 'Head' }))
  await writeDicomFiles(path.join(folder, 'heart'), makeSeries({ slices: 3, phases: 2 }, { ...shape, SeriesNumber: 2, SeriesDescription: 'Heart' }))
  program = await startProgram({ path: folder })
  page = program.page
  await page.setViewportSize({ width: 1280, height: 800 })
  await page.getByRole('button', { name: 'Cancel' }).waitFor({ state: 'detached' })
})

afterAll(async () => {
  await program?.close()
  await rm(folder, { recursive: true, force: true })
})

const strip = () => page.getByRole('toolbar', { name: 'Viewport tools' })

async function clearMeasurements(): Promise<void> {
  const clear = strip().getByRole('button', { name: 'Clear measurements' })
  if (!(await clear.isVisible())) await strip().getByRole('button', { name: 'Measure' }).click()
  await clear.click()
}

beforeEach(async () => {
  await layout('Single viewport').click()
  await open('#2 Heart - Phase 1')
  await open('#1 Head')
  await clearMeasurements()
  await holds(1, [])
})

it('keeps drawings on their images while other series are shown, and gives cleared ones back at once', async () => {
  await measure(1, [0.4, 0.3], [0.6, 0.3])
  await drag(1, [0.4, 0.7], [0.7, 0.7])
  await eventually('the second length', async () => (await lengths(1)).length === 2)
  const drawn = await lengths(1)
  await clearMeasurements()
  await holds(1, [])
  await page.keyboard.press('Control+z')
  await holds(1, drawn)
  await open('#2 Heart - Phase 1')
  await holds(1, [])
  // Undo must not take back a drawing that is not on screen.
  await page.keyboard.press('Control+z')
  await open('#1 Head')
  await holds(1, drawn)
  await page.keyboard.press('Control+z')
  await holds(1, drawn.slice(0, 1))

  // Whoever goes on without an answer keeps the arrow, with the words typed so far.
  await strip().getByRole('button', { name: 'Note' }).click()
  await strip().getByRole('button', { name: /^Arrow/ }).first().click()
  const { x, y, width, height } = (await cell(1).locator('.ov-stack-viewport').boundingBox())!
  await page.mouse.click(x + 0.4 * width, y + 0.7 * height)
  await pauseIn(page, APART_MS)
  await page.mouse.move(x + 0.7 * width, y + 0.8 * height, { steps: 4 })
  // Many people end with a double click.
  await page.mouse.dblclick(x + 0.7 * width, y + 0.8 * height)
  await page.getByRole('textbox', { name: 'Arrow' }).waitFor()
  // A press beside the question changes nothing about what the keys mean.
  await page.mouse.click(x + 0.4 * width, y + 0.9 * height)
  await page.keyboard.type('here')
  await open('#2 Heart - Phase 1')
  await open('#1 Head')
  await cell(1).locator('.ov-stack-viewport .svg-layer').getByText('here').waitFor()
  await strip().getByRole('button', { name: 'Note' }).click()
  await strip().getByRole('button', { name: 'Clear labels' }).click()
})

it('undoes and redoes across cells, and loses nothing that was changed in between', async () => {
  await layout('Two viewports side by side').click()
  await cell(2).getByText('Slice 1').waitFor()
  const before = await measure(1, [0.4, 0.4], [0.6, 0.4])
  const second = await measure(2, [0.3, 0.5], [0.6, 0.5])
  await page.keyboard.press('Control+z')
  await holds(2, [])
  await drag(1, [0.6, 0.4], [0.75, 0.4])
  const first = await lengths(1)
  expect(first).not.toEqual(before)
  for (const [press, then] of [['Control+z', before], ['Control+z', []], ['Control+Shift+Z', before], ['Control+y', first]] as const) {
    await page.keyboard.press(press)
    await holds(1, then)
  }
  await page.keyboard.press('Control+y')
  await holds(2, second)
  await holds(1, first)
  // Undo ends a movement, and what the hand still does belongs to nothing any more.
  const { x, y, width, height } = (await cell(1).locator('.ov-stack-viewport').boundingBox())!
  await page.mouse.move(x + 0.75 * width, y + 0.4 * height)
  await page.mouse.down()
  await page.mouse.move(x + 0.5 * width, y + 0.6 * height, { steps: 4 })
  await eventually('the movement', async () => (await lengths(1)).join() !== first.join())
  await page.keyboard.press('Control+z')
  await holds(1, first)
  await page.mouse.move(x + 0.6 * width, y + 0.6 * height, { steps: 4 })
  await page.mouse.up()
  await holds(1, first)
  for (const _ of ['the second drawing', 'the movement of the first', 'the first']) await page.keyboard.press('Control+z')
  await holds(1, [])
  await holds(2, [])
})

it('shows the slice on which undo changes something, and tells of drawings that were cleared out of sight', async () => {
  const drawn = await measure(1, [0.4, 0.3], [0.6, 0.3])
  for (const [press, left] of [['Control+z', []], ['Control+y', drawn]] as const) {
    await page.keyboard.press('End')
    await cell(1).getByText('Slice 32 ').waitFor()
    await page.keyboard.press(press)
    await cell(1).getByText('Slice 1 ').waitFor()
    await holds(1, left)
  }
  await page.keyboard.press('End')
  await cell(1).getByText('Slice 32 ').waitFor()
  await clearMeasurements()
  await strip().getByText('1 more deleted on another slice').waitFor()
  // The series would come back from here.
  await cell(1).press('Home')
  await cell(1).getByText('Slice 1 ').waitFor()
})

it('gives a colour to the drawing that was clicked just before', async () => {
  await measure(1, [0.4, 0.4], [0.6, 0.4])
  await strip().getByRole('button', { name: 'Style' }).click()
  const all = strip().getByRole('button', { name: 'Style all drawings' })
  if (await all.isVisible()) await all.click()
  await all.waitFor({ state: 'detached' })
  const { x, y, width, height } = (await cell(1).locator('.ov-stack-viewport').boundingBox())!
  await page.mouse.move(x + width * 0.55, y + height * 0.45)
  await page.mouse.move(x + width * 0.55, y + height * 0.4, { steps: 4 })
  await page.mouse.down()
  await page.mouse.up()
  await strip().getByRole('button', { name: /red/i }).first().evaluate((colour: HTMLElement) => colour.click())
  await all.waitFor()
  expect(await page.evaluate(() => localStorage.getItem('orvelle.viewer.drawingStyle'))).toBeNull()
})

it('draws on in another cell, whatever was only begun in the last one', async () => {
  await layout('Two viewports side by side').click()
  await cell(2).getByText('Slice 1').waitFor()
  await cell(1).press('Enter')
  await strip().getByRole('button', { name: 'Measure' }).click()
  await strip().getByRole('button', { name: /^Angle/ }).click()
  await page.keyboard.press('Escape')
  await drag(1, [0.4, 0.4], [0.6, 0.4])
  await measure(2, [0.3, 0.5], [0.6, 0.5])
  await page.keyboard.press('Control+z')
  await holds(2, [])
})

it('goes on with a line that was only begun when another cell closes', async () => {
  await layout('Two viewports side by side').click()
  await cell(2).getByText('Slice 1').waitFor()
  await cell(1).press('Enter')
  await page.keyboard.press('b')
  if (await strip().getByRole('dialog').isVisible()) await page.keyboard.press('Escape')
  await drag(1, [0.4, 0.4], [0.4, 0.4])
  await layout('Single viewport').click()
  await cell(2).waitFor({ state: 'detached' })
  await drag(1, [0.6, 0.6], [0.6, 0.6])
  await eventually('the length', async () => (await lengths(1)).length === 1)
  await page.keyboard.press('Control+z')
  await holds(1, [])
})

it('draws by pen beside a palm as without one, wherever and whenever that comes and the system takes it back', async () => {
  await layout('Two viewports side by side').click()
  await cell(2).getByText('Slice 1').waitFor()
  await cell(1).press('Enter')
  const screen = await page.context().newCDPSession(page)
  const { x, y, width, height } = (await cell(1).locator('.ov-stack-viewport').boundingBox())!
  const moveTo = (right: number, down: number) => () => page.mouse.move(x + right * width, y + down * height, { steps: 3 })
  const [press, release] = [() => page.mouse.down(), () => page.mouse.up()]
  const palm = async (cellsAside = 0) => {
    for (const [type, down] of [['touchStart', 0.7], ['touchMove', 0.8]] as const) {
      await screen.send('Input.dispatchTouchEvent', { type, touchPoints: [{ x: x + (0.7 + cellsAside) * width, y: y + down * height }] })
    }
    await page.waitForTimeout(100)
  }
  const takeBack = () => screen.send('Input.dispatchTouchEvent', { type: 'touchCancel', touchPoints: [] })
  const line = [moveTo(0.4, 0.3), press, moveTo(0.5, 0.3), moveTo(0.6, 0.3), release]
  const wait = () => pauseIn(page, APART_MS)
  const corner = [moveTo(0.6, 0.5), press, release]
  for (const [tool, steps, palms] of [
    ['Bidirectional', [...line, wait], [[0, 2], [0, 5], [2, 3], [2, 3, 1]]],
    ['Angle', [...line, wait, ...corner, wait], [[5, 5], [6, 7], [5, 9, 1]]],
  ] as const) {
    let alone: readonly string[] = []
    for (const [comes, goes, cellsAside] of [[], ...palms]) {
      await clearMeasurements()
      await strip().getByRole('button', { name: new RegExp(`^${tool}`) }).click()
      for (const [at, step] of steps.entries()) {
        if (at === comes) await palm(cellsAside)
        if (at === goes) await takeBack()
        await step()
      }
      const drawn = await cell(1).locator('.ov-stack-viewport .svg-layer').getByText(/^L: |°/).allTextContents()
      if (comes === undefined) alone = drawn
      expect(drawn, `${tool}, with a palm from step ${comes} to ${goes}`).toEqual(alone)
    }
    expect(alone).toHaveLength(1)
  }
  // Whoever goes on by finger sets the last corner with it.
  await clearMeasurements()
  for (const step of [...line, wait]) await step()
  await palm()
  await screen.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
  await cell(1).locator('.ov-stack-viewport .svg-layer').getByText('°').waitFor()
})

it('draws by finger while a thumb and the palm lie on the next image', async () => {
  await layout('Two viewports side by side').click()
  await cell(2).getByText('Slice 1').waitFor()
  const mmOf = (text = '') => parseFloat(text.slice('L: '.length))
  const [byMouse] = await measure(1, [0.4, 0.4], [0.6, 0.4])
  await page.keyboard.press('Control+z')
  await holds(1, [])
  const screen = await page.context().newCDPSession(page)
  const { x, y, width, height } = (await cell(1).locator('.ov-stack-viewport').boundingBox())!
  const at = (right: number, id: number) => ({ x: x + right * width, y: y + 0.4 * height, id })
  const thumb = at(1.9, 0)
  for (const [type, ...fingers] of [
    ['touchStart', thumb], ['touchStart', thumb, at(0.4, 1)], ['touchMove', thumb, at(0.5, 1)], ['touchStart', thumb, at(0.5, 1), at(1.5, 2)],
    ['touchMove', thumb, at(0.6, 1), at(1.6, 2)], ['touchEnd'],
  ] as const) await screen.send('Input.dispatchTouchEvent', { type, touchPoints: [...fingers] })
  await expect.poll(async () => mmOf((await lengths(1))[0])).toBeCloseTo(mmOf(byMouse), 0)

  // Two fingers zoom, also if the first one lies on the tools over the image.
  const tools = (await strip().boundingBox())!
  const onTools = { x: tools.x + tools.width / 2, y: tools.y + 2, id: 0 }
  for (const [type, ...fingers] of [['touchStart', onTools], ['touchStart', onTools, at(0.5, 1)], ['touchMove', onTools, at(0.6, 1)], ['touchMove', onTools, at(0.8, 1)], ['touchEnd']] as const) {
    await screen.send('Input.dispatchTouchEvent', { type, touchPoints: [...fingers] })
  }
  await pauseIn(page, APART_MS)
  expect(await lengths(1)).toHaveLength(1)
})

it('ends a drawing where the user began something else', async () => {
  const { x, y, width, height } = (await cell(1).locator('.ov-stack-viewport').boundingBox())!
  const probe = async () => cell(1).locator('.ov-stack-viewport .svg-layer').getByText(/^HU: /).count()
  await cell(1).press('Enter')
  await page.keyboard.press('p')
  // The user scrolls on right after the click. The point still belongs to the slice on which he clicked.
  await page.mouse.click(x + width / 2, y + height / 2)
  await page.mouse.wheel(0, 100)
  await cell(1).getByText('Slice 2 ').waitFor()
  await pauseIn(page, APART_MS)
  expect(await probe()).toBe(0)
  await page.keyboard.press('Home')
  await eventually('the point', async () => (await probe()) === 1)

  const drawn = await measure(1, [0.4, 0.3], [0.6, 0.3])
  // A click beside a drawing begins the next one, which the wheel gives up.
  await drag(1, [0.5, 0.7], [0.5, 0.7])
  await page.mouse.wheel(0, 100)
  await cell(1).getByText('Slice 2 ').waitFor()
  await page.keyboard.press('Home')
  await holds(1, drawn)
  const failTool = async () => {
    await cell(1).locator('.ov-stack-viewport').evaluate((element) => {
      element.addEventListener('CORNERSTONE_TOOLS_MOUSE_DRAG', () => {
        throw new Error('A tool fails')
      }, { once: true })
    })
    await page.mouse.move(x + 0.5 * width, y + 0.7 * height)
  }
  for (const end of [() => page.keyboard.press('Escape'), () => page.keyboard.press('Control+z'), failTool]) {
    await page.mouse.move(x + 0.4 * width, y + 0.7 * height)
    await page.mouse.down()
    await page.mouse.move(x + 0.6 * width, y + 0.7 * height, { steps: 3 })
    await eventually('the second length', async () => (await lengths(1)).length === 2)
    await page.evaluate(() => reportError(new Error('Something else fails')))
    expect(await lengths(1)).toHaveLength(2)
    await end()
    await holds(1, drawn)
    await page.mouse.up()
  }
})

it('keeps drawings through layouts, phases and lost graphics', async () => {
  await open('#2 Heart - Phase 1')
  const drawn = await measure(1, [0.4, 0.4], [0.6, 0.4])
  await page.keyboard.press('Alt+ArrowRight')
  await page.getByText('Phase 2 / 2', { exact: true }).first().waitFor()
  await holds(1, [])
  await page.keyboard.press('Alt+ArrowLeft')
  await holds(1, drawn)
  await layout('Four-up grid').click()
  await cell(4).waitFor()
  await layout('Single viewport').click()
  await holds(1, drawn)
  await crashGraphics(program)
  await eventually('the recovery', () => countRecoveries(program) > 0)
  for (const [key, slice] of [['End', 3], ['Home', 1]]) {
    // A cell takes no keys until its images are back.
    await eventually(`slice ${slice}`, async () => {
      await page.keyboard.press(String(key))
      return cell(1).getByText(`Slice ${slice} / 3`).isVisible()
    })
  }
  await holds(1, drawn)
  await page.keyboard.press('Control+z')
  await holds(1, [])
})

it('undoes and keeps what is drawn on a rebuilt plane', async () => {
  const show = async (plane: string) => {
    await page.getByRole('radio', { name: plane }).click()
    await page.locator('[role="radiogroup"][aria-busy="false"]').getByRole('radio', { name: plane, checked: true }).waitFor()
  }
  // An arrow that was only begun is given up with its plane, and asks for no words when the next drawing ends.
  await strip().getByRole('button', { name: 'Note' }).click()
  await strip().getByRole('button', { name: /^Arrow/ }).first().click()
  await drag(1, [0.4, 0.4], [0.4, 0.4])
  const { x, y, width, height } = (await cell(1).locator('.ov-stack-viewport').boundingBox())!
  await page.mouse.move(x + 0.6 * width, y + 0.6 * height, { steps: 4 })
  await show('Coronal')
  const drawn = await measure(1, [0.4, 0.5], [0.6, 0.5])
  expect(await page.getByRole('textbox', { name: 'Arrow' }).count()).toBe(0)
  await page.keyboard.press('Control+z')
  await holds(1, [])
  await page.keyboard.press('Control+y')
  await holds(1, drawn)
  await show('Axial')
  await holds(1, [])
  await show('Coronal')
  await holds(1, drawn)
  const other = await openWindow(layout('Open MPR'))
  await other.close()
  // The cell has been replaced by a new one, which must show the same plane.
  expect(await page.getByRole('radio', { name: /^Coronal/ }).first().getAttribute('aria-checked')).toBe('true')
  await holds(1, drawn)
})
