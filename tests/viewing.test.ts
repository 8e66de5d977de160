/** Viewing a series with the wheel, the keys, the pointer and the controls on the image. */
import type { Locator, Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { makeDicom } from './dicom/make-dicom.ts'
import { makeSeries } from './dicom/make-series.ts'
import { tapKey } from './open-series.ts'
import { eventually, LARGER_SCREEN, startProgram, type RunningProgram } from './start-program.ts'

const SLICES = 36
/** With fewer slices no other plane is offered. */
const PHASE_SLICES = 32
const SIZE = 32

let program: RunningProgram
let page: Page
let image: Locator
let scrollBar: Locator

const slice = async () => Number(await scrollBar.getAttribute('aria-valuenow'))
const reaches = (wanted: number) => eventually(`slice ${wanted}`, async () => (await slice()) === wanted)

/** The lowest brightness that the middle of the image has during this time. */
const darkestWithin = (ms: number) =>
  page.evaluate(async (time) => {
    const probe = new OffscreenCanvas(1, 1).getContext('2d', { willReadFrequently: true })!
    let darkest = 255
    const end = performance.now() + time
    do {
      await new Promise(requestAnimationFrame)
      probe.clearRect(0, 0, 1, 1)
      // The canvases are drawn in their order, so that the top one counts.
      for (const canvas of document.querySelectorAll<HTMLCanvasElement>('div:has(> .ov-stack-viewport) canvas')) {
        if (canvas.width) probe.drawImage(canvas, canvas.width / 2, canvas.height / 2, 1, 1, 0, 0, 1, 1)
      }
      darkest = Math.min(darkest, probe.getImageData(0, 0, 1, 1).data[0]!)
    } while (performance.now() < end)
    return darkest
  }, ms)

/** The slices that the scroll bar shows during this time. */
const slicesWithin = (ms: number) =>
  scrollBar.evaluate(async (bar, time) => {
    const slices: number[] = []
    const observer = new MutationObserver(() => void slices.push(Number(bar.ariaValueNow)))
    observer.observe(bar, { attributeFilter: ['aria-valuenow'] })
    await new Promise((resolve) => setTimeout(resolve, time))
    observer.disconnect()
    return slices
  }, ms)

beforeAll(async () => {
  const shape = { Rows: SIZE, Columns: SIZE, RescaleSlope: 1, RescaleIntercept: -1000, WindowCenter: 40, WindowWidth: 80 }
  const stack = makeSeries({ slices: SLICES }, shape).map((attributes, index) => [
    `IM${index + 1}`,
    makeDicom(attributes, { pixel: (x, y) => 1000 + index * 2 + (x === 16 && y === 16 ? 1 : 0) }),
  ])
  const heart = makeSeries({ slices: PHASE_SLICES, phases: 3 }, { ...shape, SeriesNumber: 2, SeriesDescription: 'Heart' }).map(
    (attributes, index) => [`PH${index + 1}`, makeDicom(attributes, { pixel: () => 1040 })],
  )
  const withoutWindow = { Rows: SIZE, Columns: SIZE, Modality: 'MR', SeriesNumber: 3, SeriesDescription: 'Empty at first' }
  const head = makeSeries({ slices: 2 }, withoutWindow).map((attributes, index) => [
    `MR${index + 1}`,
    makeDicom(attributes, { pixel: (x) => index * (x < SIZE / 2 ? 100 : 400) }),
  ])
  const ownWindows = makeSeries({ slices: 24 }, { ...withoutWindow, SeriesNumber: 6, SeriesDescription: 'Own windows' }).map((attributes, index) => [
    `OW${index + 1}`,
    makeDicom({ ...attributes, WindowCenter: index ? 400 + index : 11, WindowWidth: index ? 900 : 22 }, { pixel: () => 400 }),
  ])
  // Chest, ankle: each in a window that shows nothing of the other.
  const radiographs = [1000, 9000].map((value, index) => [
    `CR${index + 1}`,
    makeDicom(
      { Rows: SIZE, Columns: SIZE, Modality: 'CR', SeriesNumber: 4, SeriesDescription: 'Bones', InstanceNumber: index + 1, WindowCenter: value, WindowWidth: 500 },
      { pixel: () => value },
    ),
  ])
  const valve = makeSeries({ slices: 2, phases: 3 }, { ...shape, SeriesNumber: 5, SeriesDescription: 'Valve' }).map((attributes, index) => [
    `VA${index + 1}`,
    makeDicom(attributes, Math.floor(index / 2) === 1 ? { transferSyntax: '1.2.840.10008.1.2.4.50', frames: [[new Uint8Array(3000)]] } : {}),
  ])
  const strengths = makeSeries({ slices: 2, phases: 2 }, { ...withoutWindow, SeriesNumber: 7, SeriesDescription: 'Two strengths' }).map((attributes, index) => [
    `DW${index + 1}`,
    makeDicom({ ...attributes, '00189087:FD': index < 2 ? 50 : 800, WindowCenter: index < 2 ? 600 : 90, WindowWidth: index < 2 ? 1200 : 180 }, { pixel: () => 90 }),
  ])
  program = await startProgram({ files: Object.fromEntries([...stack, ...heart, ...head, ...ownWindows, ...radiographs, ...valve, ...strengths]), env: LARGER_SCREEN })
  page = program.page
  image = page.locator('.ov-stack-viewport')
  scrollBar = page.getByRole('slider', { name: 'Slice scroller' })
  await page.getByText('Patients: 1').waitFor()
  await page.getByText(/^#1 /).click()
  await page.getByText(`Slice 1 / ${SLICES}`).waitFor()
})

afterAll(() => program?.close())

beforeEach(async () => {
  await image.click()
  await page.keyboard.press('Home')
  await reaches(1)
})

it('scrolls by wheel, keys and scroll bar', async () => {
  for (let step = 0; step < 3; step++) await page.mouse.wheel(0, 100)
  await reaches(4)
  await tapKey(page, 'ArrowUp')
  await tapKey(page, 'PageDown')
  await reaches(13)
  await page.keyboard.down('ArrowDown')
  await reaches(SLICES)
  await page.keyboard.up('ArrowDown')
  const track = (await scrollBar.boundingBox())!
  await page.mouse.click(track.x + track.width / 2, track.y + 1)
  await reaches(1)
})

it('scrolls as far as the hand is dragged, however quickly or soon after a click, and back to where it began', async () => {
  await tapKey(page, 'PageDown')
  await reaches(11)
  const { x, y, width, height } = (await image.boundingBox())!
  const [across, from] = [x + width / 2, y + height / 4]
  for (const steps of [2, 6, 60]) {
    await page.mouse.click(across, from)
    await page.mouse.down()
    await page.mouse.move(across, from + (10.2 * height) / SLICES, { steps })
    await reaches(21)
    await page.mouse.move(across, from, { steps })
    await reaches(11)
    await page.mouse.up()
  }
})

it('plays with the space bar, whatever was pressed last, and stops where the user takes over', async () => {
  await page.getByRole('button', { name: 'Faster' }).click()
  await page.keyboard.press('Space')
  await eventually('a playing clip', async () => (await slice()) > 5)
  const played = await eventually('a clip that goes on', async () => {
    const slices = await slicesWithin(800)
    return slices.length > 1 ? slices : undefined
  })
  expect(played).toEqual(played.map((_, step) => ((played[0]! - 1 + step) % SLICES) + 1))
  await page.keyboard.press('Space')
  const stopped = await slice()
  await page.waitForTimeout(300)
  expect(await slice()).toBe(stopped)
  const isLast = stopped === SLICES
  await tapKey(page, isLast ? 'ArrowUp' : 'ArrowDown')
  await reaches(isLast ? stopped - 1 : stopped + 1)
})

it('stops a clip for whoever chooses another layout', async () => {
  await page.keyboard.press('Space')
  await eventually('a playing clip', async () => (await slice()) > 2)
  for (const layout of ['Two viewports side by side', 'Single viewport']) await page.getByRole('button', { name: layout, exact: true }).click()
  await page.getByRole('button', { name: 'Play', exact: true }).waitFor()
})

it('stops a clip for whoever draws on it', async () => {
  await page.keyboard.press('b')
  await page.keyboard.press('Space')
  await eventually('a playing clip', async () => (await slice()) > 2)
  const { x, y, width, height } = (await image.boundingBox())!
  await page.mouse.move(x + width * 0.4, y + height / 2)
  await page.mouse.down()
  await page.mouse.move(x + width * 0.6, y + height / 2, { steps: 4 })
  await page.mouse.up()
  await page.locator('.svg-layer').getByText(/^L: /).waitFor()
  await page.keyboard.press('Control+z')
  await page.getByRole('button', { name: 'View', exact: true }).click()
  await page.getByRole('button', { name: 'Scroll slices (left drag)' }).click()
})

it('reads the pixel under the pointer, also while the image changes below it', async () => {
  const box = (await image.boundingBox())!
  const pixel = Math.min(box.width, box.height) / SIZE
  const readout = (text: string) => page.getByText(text).waitFor()
  await page.mouse.move(box.x + box.width / 2 + pixel / 2, box.y + box.height / 2 + pixel / 2)
  await readout('HU: 1 (16, 16)')
  await page.mouse.move(box.x + box.width / 2 - pixel / 2, box.y + box.height / 2 + pixel / 2)
  await readout('HU: 0 (15, 16)')
  await tapKey(page, 'ArrowDown')
  await readout('HU: 2 (15, 16)')
  const size = await page.evaluate(() => ({ width: innerWidth, height: innerHeight }))
  await page.setViewportSize({ ...size, height: size.height - 200 })
  await page.getByText('HU: 2 (15, 16)').waitFor({ state: 'detached' })
  await page.setViewportSize(size)
  await readout('HU: 2 (15, 16)')
})

it('shows another plane and returns to the slice it came from', async () => {
  await tapKey(page, 'PageDown')
  await reaches(11)
  await page.getByRole('radio', { name: /^Sagittal/ }).click()
  await eventually('the slices of the other plane', async () => (await scrollBar.getAttribute('aria-valuemax')) === String(SIZE))
  const shown = await slice()
  await tapKey(page, 'ArrowDown')
  await reaches(shown + 1)
  await page.getByRole('button', { name: 'Zoom in (1.25×)' }).click()
  const reset = page.getByRole('button', { name: 'Reset window, zoom and pan to default' })
  await reset.click()
  await reset.waitFor({ state: 'detached' })
  await reaches(shown + 1)
  const magnifier = page.getByRole('button', { name: /^Magnify/ })
  await magnifier.click()
  const { x, y, width, height } = (await page.locator('.ov-stack-viewport').boundingBox())!
  await page.mouse.move(x + width / 2, y + height / 2)
  await page.mouse.down()
  // A key hands the press to the tool at once, and the loupe stays.
  await page.keyboard.press('Shift')
  await page.locator('.loupe').waitFor()
  await page.mouse.up()
  await page.locator('.loupe').waitFor({ state: 'detached' })
  await magnifier.click()
  await page.getByRole('radio', { name: /^Sagittal/ }).press('ArrowUp')
  await reaches(11)
  // Over a button on the image, the wheel scrolls the image too.
  await page.getByRole('radio', { name: /^Axial/ }).hover()
  await page.mouse.wheel(0, 100)
  await reaches(12)
})

it('keeps the window when a plane is left while it is being made', async () => {
  const layout = (name: string) => page.getByRole('button', { name, exact: true })
  const second = page.getByRole('region', { name: 'Viewport 2' })
  await layout('Two viewports side by side').click()
  await page.getByText(/^#1 /).dragTo(second)
  const plane = (name: string) => second.getByRole('radio', { name: new RegExp(`^${name}`) })
  for (const frames of [2, 4, 6]) {
    await second.locator('.ov-stack-viewport').click()
    await plane('Sagittal').evaluate(async (button: HTMLElement, count) => {
      button.click()
      for (let frame = 0; frame < count; frame++) await new Promise(requestAnimationFrame)
      document.querySelector<HTMLElement>('[aria-label="Single viewport"]')!.click()
    }, frames)
    await second.waitFor({ state: 'detached' })
    await layout('Two viewports side by side').click()
    await second.getByText(`/ ${SIZE}`).first().waitFor()
    expect(await second.getByText(/^WL/).innerText()).toMatch(/40\D+80$/)
    await second.locator('.ov-stack-viewport').click()
    await plane('Axial').click()
    await second.getByText(`/ ${SLICES}`).first().waitFor()
  }
  await page.getByRole('region', { name: 'Viewport 1' }).locator('.ov-stack-viewport').click()
  await layout('Single viewport').click()
})

it('steps through the phases of a series without a black moment, at the same slice', async () => {
  await page.getByText('Heart - Phase 1/3').click()
  await eventually('its slices', async () => (await scrollBar.getAttribute('aria-valuemax')) === String(PHASE_SLICES))
  await page.keyboard.press('End')
  await reaches(PHASE_SLICES)
  await eventually('the heart', async () => (await darkestWithin(0)) > 100)
  const darkest = darkestWithin(2000)
  await page.keyboard.press('Alt+ArrowRight')
  await page.getByText('Phase 2 / 3', { exact: true }).first().waitFor()
  expect(await darkest).toBeGreaterThan(100)
  await reaches(PHASE_SLICES)
  // A rebuilt plane stays on screen until that of the next phase is there, and so does what is written beside it.
  const left = page.locator('[data-edge=left]')
  await page.locator('[data-qa=still-picture]').waitFor({ state: 'detached' })
  await page.getByRole('radio', { name: /^Sagittal/ }).click()
  await left.getByText('A', { exact: true }).waitFor()
  const seen = page.evaluate(async () => {
    const read = new Set<string>()
    for (let isThere = false; !isThere; await new Promise(requestAnimationFrame)) {
      const side = document.querySelector('[data-edge=left]')?.textContent
      // The bar with which the user chooses the phase comes later in the page than the texts in the corners.
      const phase = /Phase \d/.exec(document.querySelector('[aria-label="Viewport 1"]')?.textContent ?? '')?.[0]
      const isStill = document.querySelector('[data-qa=still-picture]') !== null
      read.add(isStill ? `${phase}, ${side}` : `${side}`)
      isThere = phase === 'Phase 3' && !isStill
    }
    return [...read].toSorted()
  })
  await page.keyboard.press('Alt+ArrowRight')
  await page.getByText(/Phase 3 \/ 3$/).first().waitFor()
  expect(await seen).toEqual(['A', 'Phase 2, A'])
  await page.getByRole('radio', { name: /^Axial/ }).click()
  await reaches(PHASE_SLICES)
  // The plane's volume is still there, and so comes before the acquired image of the next phase has been drawn.
  await eventually('the acquired images', async () => (await left.textContent()) === 'R')
  await page.locator('[data-qa=still-picture]').waitFor({ state: 'detached' })
  const darkestOnTheWay = darkestWithin(3000)
  await page.getByRole('radio', { name: /^Sagittal/ }).click()
  await page.keyboard.press('Alt+ArrowLeft')
  expect(await darkestOnTheWay).toBeGreaterThan(100)
  await left.getByText('A', { exact: true }).waitFor()
  await page.getByRole('radio', { name: /^Axial/ }).click()
  await reaches(PHASE_SLICES)
})

it('keeps zoom and tool through phases that pass faster than their images come', async () => {
  const scale = () => page.locator('.ov-stack-viewport .svg-layer text').textContent()
  const pan = page.getByRole('button', { name: /^Pan —/ })
  const whole = await scale()
  for (let step = 0; step < 3; step++) await page.getByRole('button', { name: 'Zoom in (1.25×)' }).click()
  await pan.click()
  await eventually('a larger image', async () => (await scale()) !== whole)
  const zoomed = await scale()
  for (const key of ['Alt+ArrowLeft', 'Alt+ArrowRight', 'Alt+ArrowRight', 'Alt+ArrowLeft', 'Alt+ArrowLeft']) await page.keyboard.press(key)
  await page.getByRole('group', { name: 'Phase' }).getByText('Phase 1 / 3').waitFor()
  await eventually('the same zoom', async () => (await scale()) === zoomed)
  expect(await pan.getAttribute('aria-pressed')).toBe('true')
  await pan.click()
})

/** Sets another window by hand. */
async function dragWindow(): Promise<void> {
  const windowTool = page.getByRole('button', { name: 'Window / contrast' })
  await windowTool.click()
  const { x, y, width, height } = (await image.boundingBox())!
  await page.mouse.move(x + width / 2, y + height / 2)
  await page.mouse.down()
  await page.mouse.move(x + width / 2 + 40, y + height / 2)
  await page.mouse.up()
  await windowTool.click()
}

it('shows each radiograph in its own window, and in that of the user once he has set one, until he resets it', async () => {
  await page.getByText('Bones').first().click()
  await page.getByText('WL: 1000 · WW: 500').waitFor()
  await page.keyboard.press('End')
  await page.getByText('WL: 9000 · WW: 500').waitFor()
  await dragWindow()
  await page.getByText('WL: 9000 · WW: 500').waitFor({ state: 'detached' })
  const own = await page.getByText(/^WL:/).textContent()
  await page.keyboard.press('Home')
  await reaches(1)
  expect(await page.getByText(/^WL:/).textContent()).toBe(own)
  await page.getByRole('button', { name: 'Reset window, zoom and pan to default' }).click()
  await page.getByText('WL: 1000 · WW: 500').waitFor()
})

it('resets the next phase to its own window, not to that of the phase in which the user has set one', async () => {
  await page.getByText('Two strengths - Phase 1/2').click()
  await page.getByText('WL: 600 · WW: 1200').waitFor()
  await dragWindow()
  await page.getByText('WL: 600 · WW: 1200').waitFor({ state: 'detached' })
  const own = await page.getByText(/^WL:/).textContent()
  await page.keyboard.press('Alt+ArrowRight')
  await page.getByText('Phase 2 / 2', { exact: true }).first().waitFor()
  expect(await page.getByText(/^WL:/).textContent()).toBe(own)
  await page.getByRole('button', { name: 'Reset window, zoom and pan to default' }).click()
  await page.getByText('WL: 90 · WW: 180').waitFor()
})

it('takes no window from an empty first slice', async () => {
  await page.getByText('Empty at first').first().click()
  await eventually('its slices', async () => (await scrollBar.getAttribute('aria-valuemax')) === '2')
  await page.keyboard.press('End')
  await page.getByText('WL: 250 · WW: 300').waitFor()
  const greys = () =>
    page.evaluate(() => {
      const canvas = document.querySelector<HTMLCanvasElement>('.ov-stack-viewport canvas')!
      const at = (share: number) => canvas.getContext('2d')!.getImageData(canvas.width * share, canvas.height / 2, 1, 1).data[0]
      return [at(0.4), at(0.6)]
    })
  // The texts appear before the picture.
  await eventually('black beside white', async () => String(await greys()) === '0,255')
})

it('shows a plane through slices with windows of their own in that of the middle one, and leaves them theirs', async () => {
  const shows = (window: string) => page.getByText(window, { exact: true }).waitFor()
  const layout = (name: string) => page.getByRole('button', { name, exact: true }).click()
  await page.getByText('Own windows').first().click()
  await shows('WL: 11 · WW: 22')
  await page.getByRole('radio', { name: /^Sagittal/ }).click()
  await shows('WL: 411 · WW: 900')
  // The plane is made anew, on top of the first slice.
  await layout('Two viewports side by side')
  await layout('Single viewport')
  await eventually('the plane', async () => (await scrollBar.getAttribute('aria-valuemax')) === String(SIZE))
  await shows('WL: 411 · WW: 900')
  expect(await page.getByRole('button', { name: 'Reset window, zoom and pan to default' }).count()).toBe(0)
  await page.getByRole('radio', { name: /^Axial/ }).click()
  await shows('WL: 11 · WW: 22')
})

it('leaves the button for the next phase under the pointer where a phase cannot be read', async () => {
  await page.getByText('Valve - Phase 1/3').click()
  await page.getByText('Phase 1 / 3', { exact: true }).last().waitFor()
  const { x, y, width, height } = (await page.getByRole('button', { name: 'Next phase' }).boundingBox())!
  const press = () => page.mouse.click(x + width / 2, y + height / 2)
  await press()
  await page.getByRole('button', { name: 'Try again' }).waitFor()
  await press()
  await page.getByText('Phase 3 / 3', { exact: true }).last().waitFor()
  // Two quick presses are two steps, though the bar belongs to another cell after the first.
  await page.getByRole('button', { name: 'Previous phase' }).dblclick()
  await page.getByText('Phase 1 / 3', { exact: true }).last().waitFor()
})
