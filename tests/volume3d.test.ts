/** The 3-D window: it shows a series from all sides, cuts parts away and brings them back, and keeps drawings where they belong. */
import { readFile } from 'node:fs/promises'
import path from 'node:path'
import type { Locator, Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, expect, it } from 'vitest'
import { makePhantom } from './dicom/make-phantom.ts'
import { chooseSeries, openWindow } from './open-series.ts'
import { canvasWith } from './saved-picture.ts'
import { crashGraphics, eventually, startProgram, type RunningProgram } from './start-program.ts'

/** The volume is a cube of 64 mm. */
const SIDE = 64
const SHAPE = { Rows: SIDE, Columns: SIDE, PixelSpacing: [1, 1], WindowCenter: 100, WindowWidth: 400 } as const

let program: RunningProgram
let main: Page
let view: Page

const imagesOf = (name: string, number: number, slices: number, modality: string, valueAt: (x: number, y: number, z: number) => number, tiltDeg = 0) =>
  makePhantom({ name, number, slices, tiltDeg, image: { ...SHAPE, Modality: modality } }, valueAt)

/** Two upright rods: the one on the patient's right has 250 HU, the one on the left 1000 HU. */
const rodsAt = (x: number, y: number) => (Math.hypot(x - 16, y - 32) < 8 ? 250 : Math.hypot(x - 48, y - 32) < 8 ? 1000 : 0)
const ballAt = (x: number, y: number, z: number) => (Math.hypot(x - 32, y - 32, z - 32) < 24 ? 700 + x : 5)

beforeAll(async () => {
  program = await startProgram({ files: Object.fromEntries([
    ...imagesOf('Rods', 1, SIDE, 'CT', rodsAt), ...imagesOf('Head', 2, SIDE, 'MR', ballAt), ...imagesOf('Short', 3, 59, 'MR', ballAt),
    ...imagesOf('Tilted', 4, SIDE, 'CT', rodsAt, 15),
    ...imagesOf('Water', 5, SIDE, 'CT', () => 0), ...imagesOf('Muscle', 6, SIDE, 'CT', () => 130),
  ]) })
  main = program.page
  await main.getByRole('slider', { name: 'Slice scroller' }).waitFor()
})

afterAll(() => program?.close())

const openButton = () => main.getByRole('button', { name: /^Open 3D/ })
const button = (name: string | RegExp) => view.getByRole('button', { name, exact: typeof name === 'string' })

async function openOnScreen(name: string, modality = 'CT'): Promise<void> {
  await chooseSeries(main, name, modality)
  view = await openWindow(openButton())
}

async function open(name: string, modality?: string): Promise<void> {
  await openOnScreen(name, modality)
  // All controls fit into this size. A larger picture would take long without a graphics card.
  await view.setViewportSize({ width: 1300, height: 430 })
}

/** Waits for the label on the picture. The same text stands in the window's title, which appears earlier. */
const untilShown = () => view.locator('#volume3d-view').getByText('3D', { exact: true }).waitFor()

afterEach(async () => {
  if (!view || view.isClosed()) return
  // The window may close before the click has been answered.
  await Promise.all([view.waitForEvent('close'), view.getByRole('button', { name: /^Exit/ }).click().catch(() => {})])
})

/** How much of the left and right half of a canvas is lit, in percent. */
function litIn(canvas: HTMLCanvasElement): readonly [left: number, right: number] {
  const { width, height } = canvas
  const { data } = canvas.getContext('2d')!.getImageData(0, 0, width, height)
  const halves: [number, number] = [0, 0]
  for (let at = 0; at < width * height; at++) if (data[at * 4]! > 40) halves[at % width < width / 2 ? 0 : 1]!++
  return halves.map((count) => Math.round((count / width / height) * 1000) / 10) as [number, number]
}
/** Waits until the picture has its full resolution. */
const lit = () => view.locator('.viewport-element canvas[aria-busy=false]').evaluate(litIn)

async function drag(...places: readonly (readonly [x: number, y: number])[]): Promise<void> {
  const box = (await view.locator('#volume3d-view').boundingBox())!
  const at = ([x, y]: readonly [number, number]) => [box.x + box.width / 2 + x, box.y + box.height / 2 + y] as const
  await view.mouse.move(...at(places[0]!))
  await view.mouse.down()
  for (const place of places.slice(1)) await view.mouse.move(...at(place), { steps: 8 })
  await view.mouse.up()
}

async function middleOf(part: Locator): Promise<readonly [x: number, y: number]> {
  const { x, y, width, height } = (await part.boundingBox())!
  return [x + width / 2, y + height / 2]
}

const setThreshold = async (steps: number) => {
  await view.getByRole('slider', { name: 'Bone threshold' }).focus()
  for (let step = 0; step < steps; step++) await view.keyboard.press('ArrowRight')
}

it('asks before it strains weak graphics, and takes Escape for the light way', async () => {
  await open('Rods')
  await view.getByRole('alertdialog', { name: '3D graphics' }).waitFor()
  await view.keyboard.press('Escape')
  await untilShown()
  expect(await view.getByRole('slider', { name: 'Render quality' }).getAttribute('aria-valuenow')).toBe('0')
  const before = await lit()
  // With the right button, a drag downwards comes closer. The picture gets its full resolution while the button is still held.
  const { x, y, width, height } = (await view.locator('#volume3d-view').boundingBox())!
  await view.mouse.move(x + width / 2, y + height / 2)
  await view.mouse.down({ button: 'right' })
  await view.mouse.move(x + width / 2, y + height * 0.65, { steps: 4 })
  await eventually('a larger picture', async () => (await lit())[0] > before[0] * 1.1)
  await view.mouse.up({ button: 'right' })
})

it('follows a hand that was there before the first picture', async () => {
  await open('Rods')
  await view.getByRole('alertdialog', { name: '3D graphics' }).waitFor()
  // From now on the worker draws a picture only when the test allows it.
  await view.evaluate(() => {
    const { postMessage } = Worker.prototype
    const waiting: (() => void)[] = []
    Worker.prototype.postMessage = function (message: { type: string }, transfer?: object) {
      const send = () => postMessage.call(this, message, transfer)
      if (message.type === 'scene') waiting.push(send)
      else send()
    }
    addEventListener('let-through', () => {
      Worker.prototype.postMessage = postMessage
      for (const send of waiting) send()
    })
  })
  await view.keyboard.press('Escape')
  const { x, y, width, height } = (await view.locator('#volume3d-view').boundingBox())!
  const preparing = view.locator('#volume3d-view').getByText('Building volume')
  await preparing.waitFor()
  await view.mouse.move(x + width / 2, y + height / 2)
  await view.mouse.down()
  await view.evaluate(() => dispatchEvent(new Event('let-through')))
  await preparing.waitFor({ state: 'detached' })
  await view.mouse.move(x + width / 2 + height / 2, y + height / 2, { steps: 8 })
  await view.mouse.up()
  const [left, right] = await lit()
  await button('Snap to anatomical view').click()
  await view.getByRole('menuitem', { name: 'Anterior' }).click()
  const front = await lit()
  // From the side, one rod hides the other.
  expect(left + right).toBeLessThan((front[0] + front[1]) * 0.6)
})

it('shows bone from the threshold on, and brings back all that was cut away', async () => {
  await open('Rods')
  await view.getByRole('checkbox', { name: "Don't ask again" }).check()
  // In this quality all pictures have the same resolution and are drawn sooner.
  await button('Open light').click()
  await untilShown()
  const whole = await lit()
  expect(Math.min(...whole)).toBeGreaterThan(3)

  await button('Scalpel (freehand cut)').click()
  // Such a short movement must not count as a cut.
  await drag([0, 0], [10, 0], [10, 10])
  expect(await lit()).toEqual(whole)
  await drag([-250, -60], [250, -60], [250, 60], [-250, 60])
  await eventually('a gap', async () => (await lit())[0] < whole[0] * 0.9)
  const cut = await lit()
  await button('Rotate (trackball drag)').click()
  // After a quarter turn about the rods the gap must be seen too, because the cut goes right through.
  const { height } = (await view.locator('#volume3d-view').boundingBox())!
  await drag([0, 0], [height / 2, 0])
  const fromSide = await lit()
  expect(fromSide[0] + fromSide[1]).toBeLessThan((whole[0] + whole[1]) * 0.6)
  await button('Snap to anatomical view').click()
  await view.getByRole('menuitem', { name: 'Anterior' }).click()
  expect(await lit()).toEqual(cut)
  await button('Reset all cuts (plane, scalpel, and crop box)').click()
  await eventually('all of it', async () => (await lit()).join() === whole.join())

  // The cut plane hides the upper half. It has no effect while the crop box is on, and works again afterwards.
  await button('Cut plane (drag anatomical plane)').click()
  // Two fingers zoom. What the first of them has begun to cut comes back.
  const screen = await view.context().newCDPSession(view)
  const { x: left, y: top } = (await view.locator('#volume3d-view').boundingBox())!
  for (const fingers of [[50], [50, 150], []]) {
    await screen.send('Input.dispatchTouchEvent', { type: fingers.length > 0 ? 'touchStart' : 'touchEnd', touchPoints: fingers.map((aside, id) => ({ x: left + aside, y: top + height / 2, id })) })
  }
  expect(await lit()).toEqual(whole)
  await drag([0, 0], [0, 2])
  const lower = await lit()
  expect(lower[0]).toBeLessThan(whole[0] * 0.7)
  await button('Crop box').click()
  expect(await lit()).toEqual(whole)
  // The front and the back of the box can only be pulled from another side. The box is as high as the view.
  const handles = await Promise.all((await view.locator('circle[data-handle]:visible').all()).map((handle) => handle.boundingBox()))
  const sight = (await view.locator('#volume3d-view').boundingBox())!
  expect(handles.map((handle) => handle!.y > sight.y && handle!.y + handle!.height < sight.y + sight.height)).toEqual([true, true, true, true])
  // The user pulls a face of the box far beyond its limit. It must follow as soon as he moves back.
  const [x, y] = await middleOf(view.locator('circle[data-handle]').first())
  await view.mouse.move(x, y)
  await view.mouse.down()
  for (const way of [-150, 0]) await view.mouse.move(x + way, y, { steps: 8 })
  await view.mouse.up()
  expect(await lit()).toEqual(whole)
  await button('Crop box').click()
  expect(await lit()).toEqual(lower)
  await button('Reset all cuts (plane, scalpel, and crop box)').click()

  await setThreshold(20)
  const [low, dense] = await lit()
  expect([low, dense > 3]).toEqual([0, true])
})

it('says why the view is black, until something is seen', async () => {
  await open('Water')
  await view.getByText('Nothing here is dense enough to be seen in 3D').waitFor()
  await Promise.all([view.waitForEvent('close'), view.getByRole('button', { name: /^Exit/ }).click().catch(() => {})])
  await open('Muscle')
  const advice = view.getByText('Lower it to see more')
  await advice.waitFor()
  expect(await lit()).toEqual([0, 0])
  await view.getByRole('slider', { name: 'Bone threshold' }).focus()
  await view.keyboard.press('Home')
  await advice.waitFor({ state: 'detached' })
  expect(Math.min(...(await lit()))).toBeGreaterThan(3)
})

it('keeps an arrow on what it points at, lets it be undone, and survives the loss of the graphics', async () => {
  await open('Rods')
  await untilShown()
  await button(/^Arrow/).first().click()
  // The arrow points to the front of the left rod.
  const box = (await view.locator('#volume3d-view').boundingBox())!
  const mm = box.height / SIDE
  await drag([16 * mm + 60, -60], [16 * mm, 0])
  await view.getByRole('dialog', { name: 'Enter annotation text' }).getByRole('textbox').waitFor()
  // A press beside the question draws nothing and leaves the arrow.
  await view.mouse.click(box.x + 20, box.y + box.height - 20)
  await view.keyboard.type('Dense')
  // Whoever goes on with another tool keeps the words typed so far.
  await button(/^Rotate/).click()
  const words = view.locator('.svg-layer text', { hasText: 'Dense' })
  const [x, y] = await middleOf(words)
  await view.mouse.move(x, y)
  await view.mouse.down()
  await view.mouse.move(x + 40, y + 90, { steps: 4 })
  await view.mouse.up()
  const areWordsAt = (right: number, down: number) =>
    eventually('the words at their place', async () => Math.hypot((await middleOf(words))[0] - x - right, (await middleOf(words))[1] - y - down) < 2)
  await areWordsAt(40, 90)
  // They follow the end of the arrow that they belong to.
  await drag([16 * mm + 60, -60], [16 * mm + 80, -50])
  await areWordsAt(60, 100)
  // Two fingers zoom. The arrow that the first of them has taken along goes back.
  const screen = await view.context().newCDPSession(view)
  const end = { x: box.x + box.width / 2 + 16 * mm + 80, y: box.y + box.height / 2 - 50 }
  for (const [type, ...fingers] of [['touchStart', 0], ['touchMove', 20], ['touchMove', 60], ['touchStart', 60, 160], ['touchEnd']] as const) {
    await screen.send('Input.dispatchTouchEvent', { type, touchPoints: fingers.map((aside, id) => ({ x: end.x + aside, y: end.y, id })) })
  }
  await areWordsAt(60, 100)
  // The name of the view would hide them.
  const name = view.locator('#volume3d-view').getByText('3D', { exact: true })
  await view.mouse.move(...await middleOf(words))
  await view.mouse.down()
  await view.mouse.move(...await middleOf(name), { steps: 4 })
  await view.mouse.up()
  const [{ y: top }, { y: nameTop, height: nameHeight }] = [(await words.boundingBox())!, (await name.boundingBox())!]
  expect(top).toBeGreaterThanOrEqual(nameTop + nameHeight)
  await view.keyboard.press('Control+Z')
  await areWordsAt(60, 100)
  await view.mouse.dblclick(...await middleOf(words))
  expect(await view.getByRole('dialog', { name: 'Enter annotation text' }).getByRole('textbox').inputValue()).toBe('Dense')
  await view.keyboard.press('Escape')
  const tip = async () => (await view.locator('.svg-layer polygon').last().getAttribute('points'))!.split(/[ ,]/).slice(0, 2).map(Number) as [number, number]
  await button('Snap to anatomical view').click()
  await view.getByRole('menuitem', { name: 'Left' }).click()
  await lit()
  // Seen from the side, the front of the rod lies 8 mm beside its middle.
  expect(((await tip())[0] - box.width / 2) / mm).toBeCloseTo(-8, -0.5)
  const arrow = view.locator('g:has(> [data-words])')
  expect(await arrow.getAttribute('opacity')).toBe('1')
  // From behind, the rod hides what the arrow points at.
  await button('Snap to anatomical view').click()
  await view.getByRole('menuitem', { name: 'Posterior' }).click()
  await eventually('a faint arrow', async () => Number(await arrow.getAttribute('opacity')) < 0.5)
  await view.keyboard.press('Control+Shift+C')
  await view.getByText('3D image copied, without the faint arrows').first().waitFor()
  await button('Snap to anatomical view').click()
  await view.getByRole('menuitem', { name: 'Left' }).click()
  for (const _ of ['the end', 'the words', 'the arrow']) await view.keyboard.press('Control+Z')
  await view.locator('.svg-layer text', { hasText: 'Dense' }).waitFor({ state: 'detached' })
  await view.keyboard.press('Control+Y')
  await view.locator('.svg-layer text', { hasText: 'Dense' }).waitFor()
  await button('Delete measurements').click()
  await view.getByRole('menuitem', { name: 'Clear all' }).click()
  const question = view.getByRole('dialog', { name: 'Clear all annotations' })
  await question.getByText('Remove every arrow from the 3D view.').waitFor()
  await question.getByRole('button', { name: 'Clear all' }).click()
  await view.locator('.svg-layer text', { hasText: 'Dense' }).waitFor({ state: 'detached' })

  const before = await lit()
  await crashGraphics(program)
  await view.waitForTimeout(1500)
  await button('Snap to anatomical view').click()
  await view.getByRole('menuitem', { name: 'Right' }).click()
  await eventually('a picture from the other side', async () => Math.abs((await lit())[0] - before[0]) < 1)
})

it('takes back the last thing done, be it a cut or an arrow, and gives up a loop at Escape', async () => {
  await open('Rods')
  await untilShown()
  const ends = () => view.locator('g:has(> [data-words]) > g > line:last-of-type').evaluateAll((lines) =>
    (lines as SVGLineElement[]).map(({ x1, y1, x2, y2 }) => [x1, y1, x2, y2].map(({ baseVal }) => Math.round(baseVal.value))))
  const seen = async () => JSON.stringify([await lit(), await ends()])
  const across = (y: number) => [[-250, y], [250, y], [250, y + 30], [-250, y + 30]] as const
  const steps = [
    async () => {
      await button(/^Arrow/).first().click()
      await drag([130, -60], [70, 0])
      await view.getByRole('dialog', { name: 'Enter annotation text' }).getByRole('button', { name: 'Done' }).click()
    },
    async () => {
      await button('Scalpel (freehand cut)').click()
      await drag(...across(40))
    },
    () => drag(...across(-100)),
    async () => {
      await button(/^Arrow/).first().click()
      await drag([130, -60], [160, -20])
    },
    async () => {
      await button('Cut plane (drag anatomical plane)').click()
      await drag([-20, 0], [-20, 20])
    },
    () => button('Reset all cuts (plane, scalpel, and crop box)').click(),
  ]
  const states = [await seen()]
  for (const step of steps) {
    await step()
    await eventually('a change', async () => (await seen()) !== states.at(-1))
    states.push(await seen())
  }
  for (const state of states.slice(0, -1).toReversed()) {
    await view.keyboard.press('Control+Z')
    await eventually(`what was there before: ${state}`, async () => (await seen()) === state)
  }
  for (const state of states.slice(1)) {
    await view.keyboard.press('Control+Y')
    await eventually(`what was taken back: ${state}`, async () => (await seen()) === state)
  }

  await button('Scalpel (freehand cut)').click()
  // Between the rods is nothing to see, and so nothing to cut.
  await drag([-20, -60], [20, -60], [20, 60], [-20, 60])
  const { x, y } = (await view.locator('#volume3d-view').boundingBox())!
  await view.mouse.move(x + 300, y + 100)
  await view.mouse.down()
  await view.mouse.move(x + 900, y + 100, { steps: 8 })
  await view.mouse.move(x + 900, y + 200, { steps: 8 })
  await view.keyboard.press('Escape')
  await view.mouse.move(x + 300, y + 200, { steps: 8 })
  await view.mouse.up()
  // A cut would be a step, and this would take back that and not the reset.
  await view.keyboard.press('Control+Z')
  await eventually('the cuts before the reset', async () => (await seen()) === states.at(-2))
})

it('leaves an arrow on what it points at when the tilt correction is switched, and lets it be undone then', async () => {
  await open('Tilted')
  await untilShown()
  await button(/^Arrow/).first().click()
  const { height } = (await view.locator('#volume3d-view').boundingBox())!
  const mm = height / SIDE
  await drag([16 * mm + 60, 0], [16 * mm, -20 * mm])
  await view.getByRole('dialog', { name: 'Enter annotation text' }).getByRole('textbox').fill('Dense')
  await view.keyboard.press('Enter')
  const words = view.locator('[data-words]', { hasText: 'Dense' })
  await words.waitFor()
  await button('Snap to anatomical view').click()
  await view.getByRole('menuitem', { name: 'Left' }).click()
  /** How far the tip lies beside the surface that is seen from the side, in mm. */
  const besideSurface = async () => {
    await lit()
    return view.evaluate((scale) => {
      const canvas = document.querySelector<HTMLCanvasElement>('.viewport-element canvas')!
      const [x, y] = document.querySelector('g:has(> [data-words]) > g > polygon')!.getAttribute('points')!.split(/[ ,]/).map(Number) as [number, number]
      const { data } = canvas.getContext('2d')!.getImageData(0, Math.round(y), canvas.width, 1)
      const isLit = (column: number) => data[column * 4]! > 40
      const edges = Array.from({ length: canvas.width - 1 }, (_, column) => column).filter((column) => isLit(column) !== isLit(column + 1))
      return Math.min(...edges.map((edge) => Math.abs(edge - x))) / scale
    }, mm)
  }
  expect(await besideSurface()).toBeLessThan(1.5)
  // A picture that is not there yet when another volume comes is taken of that.
  await view.evaluate(() => {
    const { postMessage } = Worker.prototype
    Worker.prototype.postMessage = function (message: { type: string }, transfer?: object) {
      if (message.type === 'begin') Worker.prototype.postMessage = postMessage
      if (message.type !== 'scene') postMessage.call(this, message, transfer)
    }
  })
  const file = path.join(program.userData, 'tilted.png')
  await program.answerDialog(file)
  await button('Snap to anatomical view').click()
  await view.getByRole('menuitem', { name: 'Right' }).click()
  await button('Save 3D image (PNG)').click()
  await button('Correct tilt').click()
  const saved = await (await canvasWith(view, await eventually('the picture', () => readFile(file).catch(() => undefined)))).evaluate(litIn)
  expect(saved[0] + saved[1]).toBeGreaterThan(3)
  await view.getByText('Tilt corrected (15°)').waitFor()
  await untilShown()
  await words.waitFor()
  expect(await besideSurface()).toBeLessThan(1.5)
  await view.keyboard.press('Control+Z')
  await words.waitFor({ state: 'detached' })
  // A loop that is in hand when the other volume comes is given up. The wheel zooms again only once there is none.
  await button('Scalpel (freehand cut)').click()
  const { x, y } = (await view.locator('#volume3d-view').boundingBox())!
  await view.mouse.move(x + 200, y + 100)
  await view.mouse.down()
  await view.mouse.move(x + 300, y + 200, { steps: 4 })
  const loop = view.locator('#volume3d-view polyline')
  await loop.waitFor({ state: 'attached' })
  await button('Use original geometry').dispatchEvent('click')
  await view.getByText('a gantry tilt of about 15°').waitFor()
  await untilShown()
  expect(await loop.count()).toBe(0)
  await view.mouse.up()
  await view.keyboard.press('Control+Y')
  await words.waitFor()
  expect(await besideSurface()).toBeLessThan(1.5)
})

it('is as sharp as the screen that the window is moved to, and says in a narrow one how saving has ended', async () => {
  await openOnScreen('Rods')
  await untilShown()
  const screen = await view.context().newCDPSession(view)
  // The browser reports only the first of several such changes to a page, so the test can make but one.
  await screen.send('Emulation.setDeviceMetricsOverride', { width: 1600, height: 1000, deviceScaleFactor: 2, mobile: false })
  const image = view.locator('.viewport-element canvas')
  await eventually('two pixels for each one of the page', () => image.evaluate((canvas: HTMLCanvasElement) => canvas.width === canvas.clientWidth * 2))

  // The finest picture takes a while, and nobody has to wait for it.
  await button('Save 3D image (PNG)').click()
  await view.getByRole('progressbar', { name: 'Exporting…' }).waitFor()
  await view.keyboard.press('Escape')
  await view.getByRole('progressbar', { name: 'Exporting…' }).waitFor({ state: 'detached' })

  // The picture shows what was on screen when it was asked for, even by a hand that was still turning, and not the side seen since.
  const file = path.join(program.userData, 'front.png')
  await program.answerDialog(file)
  await view.mouse.move(500, 400)
  await view.mouse.down()
  await view.mouse.move(504, 400)
  await button('Save 3D image (PNG)').press('Enter')
  await view.getByRole('progressbar', { name: 'Exporting…' }).waitFor()
  await view.mouse.up()
  await button('Snap to anatomical view').click()
  await view.getByRole('menuitem', { name: 'Left' }).click()
  const saved = await (await canvasWith(view, await eventually('the picture', () => readFile(file).catch(() => undefined)))).evaluate(litIn)
  const fromSide = await lit()
  expect(fromSide[0] + fromSide[1]).toBeLessThan((saved[0] + saved[1]) * 0.6)

  await view.setViewportSize({ width: 900, height: 600 })
  await program.answerDialog(path.join(program.userData, 'no such folder', 'picture.png'))
  await button('Save 3D image (PNG)').click()
  const message = view.getByText('Could not save the 3D image')
  await message.waitFor()
  const place = (await message.boundingBox())!
  expect([place.width > 100, place.x + place.width < 900]).toEqual([true, true])
})

it('shows an MR series of enough slices, and warns before its picture leaves the program', async () => {
  await chooseSeries(main, 'Short', 'MR')
  await openButton().hover()
  await main.getByRole('tooltip').getByText('3D needs at least 60 MR slices.').waitFor()
  await open('Head', 'MR')
  await untilShown()
  const [left, right] = await lit()
  expect(Math.min(left, right)).toBeGreaterThan(5)
  await button('Save 3D image (PNG)').click()
  await view.getByRole('alertdialog', { name: 'The face may be recognisable' }).getByRole('button', { name: 'Cancel' }).click()
  await view.getByRole('radio', { name: 'MIP' }).click()
  expect(Math.min(...(await lit()))).toBeGreaterThan(5)
  expect(await button('Volumes').getAttribute('aria-disabled')).toBe('true')
  // Where the exit has no room beside the other buttons, it takes the hint along into the next row.
  await view.setViewportSize({ width: 1200, height: 430 })
  const hint = (await view.getByRole('toolbar').getByRole('status').getByText('rotate').boundingBox())!
  const exit = (await button('Exit 3D').boundingBox())!
  expect([hint.width > 100, Math.abs(hint.y + hint.height / 2 - exit.y - exit.height / 2) < 3]).toEqual([true, true])
  await view.setViewportSize({ width: 1300, height: 430 })
  await eventually('a picture as wide as the view', () =>
    view.locator('.viewport-element canvas').evaluate((canvas: HTMLCanvasElement) => canvas.width === Math.round(canvas.clientWidth * devicePixelRatio)))

  // The card lies over the picture, but what the hand does there is not meant for the volume.
  const before = await lit()
  await button(/^Tell us/).click()
  await view.getByRole('textbox', { name: 'Comment' }).click()
  await view.keyboard.type('Good')
  await view.getByText('Only your rating').hover()
  await view.mouse.down()
  await view.mouse.move(300, 200, { steps: 4 })
  await view.mouse.up()
  expect([await view.getByRole('textbox', { name: 'Comment' }).inputValue(), await lit()]).toEqual(['Good', before])
  await button('Close').first().click()
})
