/** Lesions are measured with the mouse, and come back as they were saved. */
import { mkdtemp, readdir, readFile, rename, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import type { Locator, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, it } from 'vitest'
import type { VolumeMeasurementsLoad, VolumeStoreOp } from '#shared/lesions/volume-records.ts'
import { makeDicom } from './dicom/make-dicom.ts'
import { makeSeries } from './dicom/make-series.ts'
import { writeFiles } from './dicom/write-files.ts'
import { chooseSeries, pauseIn, tapKey } from './open-series.ts'
import { clickLast, eventually, LARGER_SCREEN, spawnProgram, startProgram, type RunningProgram } from './start-program.ts'
import { lesion } from './stores/make-lesion.ts'

const SIDE = 96
/** A bright ball in soft tissue. */
const pixel = (slice: number) => (x: number, y: number) => (Math.hypot(x - 40, y - 48, (slice - 10) * 2.5) < 14 ? 1100 : 1000)

let folder: string
let userData: string
let program: RunningProgram
let page: Page

beforeAll(async () => {
  folder = await mkdtemp(path.join(tmpdir(), 'lesions-'))
  userData = await mkdtemp(path.join(tmpdir(), 'lesions-user-'))
  const series = [1, 2].flatMap((number) => makeSeries({ slices: 20, spacing: 2.5 }, {
    SeriesNumber: number, SeriesDescription: `Thorax ${number}`, Rows: SIDE, Columns: SIDE, PixelSpacing: [1, 1], RescaleSlope: 1, RescaleIntercept: -1024,
    WindowCenter: 30, WindowWidth: 300,
  }))
  await writeFiles(folder, Object.fromEntries(series.map((image, index) => [`${image.SeriesDescription}/IM${index}`, makeDicom(image, { pixel: pixel(index % 20) })])))
  program = await startProgram({ path: folder, userData, env: LARGER_SCREEN })
  page = program.page
  await chooseSeries(page, 'Thorax 1')
})

afterAll(async () => {
  await program?.close()
  await Promise.all([folder, userData].map((each) => each && rm(each, { recursive: true, force: true })))
})

type Pixel = readonly [column: number, row: number]

const panel = () => page.getByRole('dialog', { name: 'Volume Measurement', exact: true })
const press = (name: string | RegExp) => panel().getByRole('button', { name }).click()
const start = (method: 'abc' | 'slice' | 'auto') => panel().getByRole('button', { name: 'Start' }).nth(['abc', 'slice', 'auto'].indexOf(method)).click()
const shows = (text: string | RegExp) => panel().getByText(text).first().waitFor()

/** Where a pixel of the image is on the page, by the position of the lesions drawn over it. */
const placeOf = (pixel: Pixel) =>
  page.locator('[data-qa="lesions"] > g').first().evaluate((drawn: SVGGElement, [x, y]) => {
    const { x: left, y: top } = new DOMPoint(x, y).matrixTransform(drawn.getScreenCTM()!)
    return [left, top] as const
  }, pixel)

async function drag(...pixels: readonly Pixel[]): Promise<void> {
  const [first, ...rest] = await Promise.all(pixels.map(placeOf))
  await page.mouse.move(...first!)
  await page.mouse.down()
  for (const place of rest) await page.mouse.move(...place, { steps: 3 })
  await page.mouse.up()
}

type Touch = readonly [type: 'touchStart' | 'touchMove' | 'touchEnd', ...fingers: readonly Pixel[]]

async function touch(...steps: readonly Touch[]): Promise<void> {
  const screen = await page.context().newCDPSession(page)
  for (const [type, ...pixels] of steps) {
    const places = await Promise.all(pixels.map(placeOf))
    await screen.send('Input.dispatchTouchEvent', { type, touchPoints: places.map(([x, y], id) => ({ x, y, id })) })
  }
}

/** The second finger comes down after the first has moved. */
const zoomWithFingers = () =>
  touch(['touchStart', [25, 35]], ['touchMove', [32, 35]], ['touchStart', [32, 35], [50, 60]], ['touchMove', [30, 35], [52, 62]], ['touchEnd'])

const circle = (radius: number): readonly Pixel[] =>
  Array.from({ length: 25 }, (_, step) => [40 + radius * Math.cos((step * Math.PI) / 12), 48 + radius * Math.sin((step * Math.PI) / 12)] as const)

async function goTo(slice: number): Promise<void> {
  // Until the first image is there, a cell takes no keys.
  await page.getByRole('slider', { name: 'Slice scroller' }).first().waitFor({ state: 'attached' })
  await page.locator('.ov-stack-viewport').first().focus()
  await page.keyboard.press('Home')
  await tapKey(page, 'ArrowDown', slice - 1)
  // The volume panel lies on this text.
  await page.getByText(`${slice} / 20`).first().waitFor({ state: 'attached' })
}

it('asks how measuring was after a minute of it, but not whoever has just said so himself', async () => {
  await page.evaluate(() => {
    localStorage.removeItem('orvelle.featureRating.volume_measure.neverAsk')
    const start = window.setInterval.bind(window)
    // The minute is over when the test says so.
    const ifOver = (work: () => void) => () => document.body.matches('[data-minute-over]') && work()
    window.setInterval = ((work: () => void, ms: number) => (ms === 60_000 ? start(ifOver(work), 100) : start(work, ms))) as typeof setInterval
  })
  const card = page.getByRole('dialog', { name: 'How was the volume measurement?' })
  const open = () => page.getByRole('button', { name: 'Volume Measurement' }).click()
  await open()
  await press(/^Tell us what you think/)
  await page.evaluate(() => (document.body.dataset.minuteOver = ''))
  await pauseIn(page, 300)
  await card.getByRole('button', { name: 'Close' }).last().click()
  await pauseIn(page, 300)
  expect(await card.isVisible()).toBe(false)
  await press('Close')
  await open()
  await card.waitFor()
  // It does not lie on the panel in which the user goes on.
  await panel().getByRole('button').last().click({ trial: true })
  await card.getByRole('button', { name: 'Later' }).click()
  await press('Close')
})

it('three lengths make a volume, whichever way the slices are marked', async () => {
  await page.getByRole('button', { name: 'Volume Measurement' }).click()
  await start('abc')
  await goTo(10)
  await press('Draw A diameter')
  await drag([20, 48], [60, 48])
  await shows('A = 40.0 mm')
  // The pen is ready for the other one.
  await drag([40, 33], [40, 63])
  // Both lengths can be read where the diameters end side by side.
  await drag([40, 63], [60, 48])
  const [a, b] = await page.locator('.svg-layer text', { hasText: /^[AB] / }).evaluateAll((labels) => labels.map((label) => label.getBoundingClientRect().y))
  expect(Math.abs(a! - b!)).toBeGreaterThan(12)
  await page.keyboard.press('Control+z')
  await goTo(12)
  await press(/^First slice/)
  await goTo(8)
  await press(/^Last slice/)
  await shows('C = 5 × 2.50 mm = 12.5 mm')
  await shows('7.50 cm³')
  await press(/^First slice/)
  await goTo(12)
  await press(/^Last slice/)
  await shows('7.50 cm³')
  await press('Delete A diameter')
  await shows('Complete all three measurements for volume.')
  await page.keyboard.press('Control+z')
  await shows('7.50 cm³')
  // Undo has led to the slice with the diameter.
  await goTo(12)
})

/** Saves the lesion. The button disappears when the file has been written. */
async function save(button = 'Save result'): Promise<void> {
  await press(button)
  await panel().getByRole('button', { name: /^Save (result|changes)/ }).waitFor({ state: 'detached' })
}

const dialog = () => page.getByRole('alertdialog', { name: 'Unsaved volume changes' })
const answer = (name: string) => dialog().getByRole('button', { name }).click()
const choose = (series: string) => page.getByRole('treeitem', { name: series }).click()
const isShown = (series: string) => page.getByRole('region', { name: 'Viewport 1' }).getByText(series).first().waitFor({ state: 'attached' })
const store = () => path.join(userData, 'volume-measurements')

it('goes to another series only once each lesion is saved or given up', async () => {
  await choose('Thorax 2')
  await page.keyboard.press('Escape')
  await dialog().waitFor({ state: 'detached' })
  await shows('7.50 cm³')

  // Nothing can be saved, because a file has the name that the store's folder needs.
  await writeFile(store(), '')
  await choose('Thorax 2')
  await answer('Save')
  await dialog().getByText(/^Lesion 1: Could not save on this computer/).waitFor()
  await answer('Cancel')
  await isShown('Thorax 1')
  await shows(/^Could not save on this computer/)

  await rm(store())
  const button = panel().getByRole('button', { name: 'Save result' })
  await button.scrollIntoViewIfNeeded()
  const { x, y, width, height } = (await button.boundingBox())!
  await save()
  // Nothing that can be pressed has come to lie there, since many people press twice.
  expect(await page.evaluate(([x, y]) => document.elementFromPoint(x, y)?.closest('button')?.textContent, [x + width / 2, y + height / 2] as const)).toBe(undefined)
  await page.getByRole('button', { name: 'Saved 1' }).waitFor()
  await panel().getByText(/^Could not save/).waitFor({ state: 'detached' })
  await press(/^Last slice/)
  // A name that could not be saved stays in its field.
  await rename(store(), `${store()}-away`)
  await writeFile(store(), '')
  const name = panel().getByRole('textbox', { name: 'Name' })
  await name.fill('Cyst')
  await name.press('Enter')
  await shows(/^Could not save on this computer/)
  expect(await name.inputValue()).toBe('Cyst')
  await rm(store())
  await rename(`${store()}-away`, store())
  await save('Save changes')
  const [file] = await readdir(store())
  expect(await readFile(path.join(store(), file!), 'utf8')).toContain('"Cyst"')
  // Once the panel is closed, undo still brings back what was discarded, but does not reach what is saved.
  await press('Delete A diameter')
  await press('Close')
  await answer('Discard')
  const diameter = page.locator('.svg-layer text', { hasText: /^A / })
  for (const count of [0, 1, 1]) {
    await page.keyboard.press('Control+z')
    await expect.poll(() => diameter.count()).toBe(count)
  }
  await page.getByRole('button', { name: 'Volume Measurement' }).click()
  await shows('7.50 cm³')
  expect(await panel().getByRole('button', { name: 'Save changes' }).count()).toBe(0)
  await choose('Thorax 2')
  await isShown('Thorax 2')
  await choose('Thorax 1')
  await isShown('Thorax 1')
})

it('the slices between outlines are filled in, and count once the user has seen them', async () => {
  await page.getByRole('button', { name: 'Volume Measurement' }).click()
  await start('slice')
  await goTo(9)
  await panel().getByRole('radio', { name: 'Pen' }).click()
  // The button has left the keys to the image.
  await tapKey(page, 'ArrowDown')
  await page.getByText('10 / 20').first().waitFor({ state: 'attached' })
  await drag(...circle(10))
  await goTo(14)
  await drag(...circle(10))
  await shows('Manual: 2 slices')
  await shows('Automatic: 3 slices')
  expect(await panel().getByRole('button', { name: 'Save result' }).getAttribute('aria-disabled')).toBe('true')
  // Whoever leaves can save the lesion with its estimates, and go on with it later.
  await press('Back')
  await answer('Save')
  await page.getByRole('button', { name: 'Saved 2' }).waitFor()
  await panel().getByRole('button', { name: 'Continue' }).first().click()
  await shows('Automatic: 3 slices')

  await goTo(12)
  const ghost = page.locator('[data-takes="ghost"]')
  await ghost.waitFor()
  await page.mouse.click(...(await placeOf([40, 48])))
  await ghost.waitFor({ state: 'detached' })
  await shows('Manual: 3 slices')
  await shows('Automatic: 2 slices')
  await press(/^Accept all filled-in slices/)
  await shows('Manual: 5 slices')
  // Five discs with a radius of 10 mm, each 2.5 mm thick.
  await shows(/^3\.[89]\d cm³$/)
  await shows('Save to keep it.')

  // Saving ends while the user draws.
  await panel().getByRole('radio', { name: 'Pen' }).click()
  await goTo(15)
  const places = await Promise.all(circle(10).map(placeOf))
  const half = places.length / 2
  await page.mouse.move(...places[0]!)
  await page.mouse.down()
  for (const place of places.slice(0, half)) await page.mouse.move(...place)
  await panel().getByRole('button', { name: 'Save changes' }).evaluate((button: HTMLElement) => button.click())
  await panel().getByRole('button', { name: 'Save changes' }).waitFor({ state: 'detached' })
  for (const place of places.slice(half)) await page.mouse.move(...place)
  await page.mouse.up()
  await shows(/^4\.[67]\d cm³$/)
  await page.keyboard.press('Control+z')
  await panel().getByRole('button', { name: 'Save changes' }).waitFor({ state: 'detached' })
})

/** Whether one thing lies within another on screen. What is scrolled out of sight does not. */
async function isWithin(inner: Locator, outer: Locator): Promise<boolean> {
  const [a, b] = await Promise.all([inner, outer].map((each) => each.boundingBox()))
  return a!.x >= b!.x && a!.y >= b!.y && a!.x + a!.width <= b!.x + b!.width && a!.y + a!.height <= b!.y + b!.height
}

it('a lesion grows from one click, and once it is given up the next one begins anew', async () => {
  await choose('Thorax 2')
  await isShown('Thorax 2')
  await page.getByRole('button', { name: 'Volume Measurement' }).click()
  await start('auto')
  await goTo(10)
  await press('Select seed')
  await page.mouse.click(...(await placeOf([30, 48])))
  // Undo takes back the seed, not what was drawn before.
  await shows('Seed: slice 10')
  await page.keyboard.press('Control+z')
  await panel().getByText('Seed: slice 10').waitFor({ state: 'detached' })
  await page.keyboard.press('Control+Shift+z')
  // A new seed leads on as the first one did.
  await press('Seed: slice 10')
  await press('Select seed again')
  await zoomWithFingers()
  await page.mouse.click(...(await placeOf([40, 48])))
  await press('Continue')
  await touch(['touchStart', [20, 28]], ['touchMove', [60, 68]], ['touchEnd'])
  // The tool for scrolling has left this finger to the box.
  expect(await page.getByText('10 / 20').count()).toBeGreaterThan(0)
  await zoomWithFingers()
  await press('Continue')
  await press('Start 3D segmentation')
  // The volume of a ball with a radius of 14 mm.
  await shows(/^11\.[45] cm³$/)
  // After undo, the steps tell how the lesion on the image has grown.
  const range = (await panel().getByRole('button', { name: /^Range: / }).textContent())!
  await press(range)
  await press('Increase High')
  await press('Continue')
  await press('Continue')
  await press('Start 3D segmentation')
  await shows('Smooth outline')
  expect(await panel().getByRole('button', { name: range }).count()).toBe(0)
  await page.keyboard.press('Control+z')
  await panel().getByRole('button', { name: range }).waitFor()
  // What is deleted while it grows again comes back ready for use.
  await press('New lesion')
  await panel().getByRole('radio').first().click()
  await press(/^3D segmentation: /)
  const hold = (isHeld: boolean) => page.evaluate((isHeld) => {
    const worker = Worker.prototype as Worker & { post?: Worker['postMessage'] }
    worker.post ??= worker.postMessage
    worker.postMessage = isHeld ? () => {} : worker.post
  }, isHeld)
  await hold(true)
  await press('Start 3D segmentation')
  await panel().getByRole('button', { name: 'Delete lesion' }).first().click()
  await press(/^Delete$/)
  await hold(false)
  await page.keyboard.press('Control+z')
  await panel().getByRole('button', { name: 'Delete lesion' }).nth(1).click()
  await press(/^Delete$/)
  await panel().getByRole('button', { name: 'Reset' }).click({ trial: true })
  await press('Open in slice-by-slice')
  await shows(/^3D segmentation done: 11 slices/)
  await press('Back')
  await answer('Discard')
  await start('slice')
  expect(await panel().getByText(/^3D segmentation done/).count()).toBe(0)
  await press('Back')
  await start('auto')
  await press('Select seed')
})

it('the panel makes way for what is asked for on the image', async () => {
  const { x, y, height } = (await panel().boundingBox())!
  await page.mouse.move(...(await placeOf([40, 48])))
  await page.mouse.click(x + 10, y + height / 2)
  await press(/^Seed: slice/)
  await press('Select seed again')
})

it('the panel stays in its cell, and tells the next step while the pointer is on the image of a small one', async () => {
  const cell = page.getByRole('region', { name: 'Viewport 1' })
  const { x, y } = (await panel().getByRole('heading', { name: 'Semi-automatic' }).boundingBox())!
  await page.mouse.move(x + 5, y + 5)
  await page.mouse.down()
  await page.mouse.move(x - 500, y + 200, { steps: 3 })
  await page.mouse.up()
  await page.setViewportSize({ width: 1000, height: 560 })
  await eventually('the panel in its cell', () => isWithin(panel(), cell))
  await page.mouse.move(...(await placeOf([80, 80])))
  const nextStep = panel().getByText('Click inside the lesion on the image…').first()
  await eventually('the folded panel', () => panel().locator('> div').evaluate((shown) => getComputedStyle(shown).clipPath.includes('54px')))
  const { y: top, height } = (await nextStep.boundingBox())!
  expect(top + height - (await panel().boundingBox())!.y).toBeLessThanOrEqual(54)
  // Figures of measurements keep off this part alone.
  expect((await panel().locator('[data-on-image]').boundingBox())!.height).toBeLessThanOrEqual(54)
  // A double click on the button does not begin the line beneath it.
  await panel().getByRole('heading', { name: 'Semi-automatic' }).hover()
  await press('Back')
  await start('abc')
  await panel().getByRole('button', { name: 'Draw A diameter' }).dblclick()
  await page.mouse.move(...(await placeOf([80, 80])))
  await drag([20, 48], [60, 48])
  await shows('A = 40.0 mm')
  await page.keyboard.press('Control+z')
  await shows('0/3 completed')
  await page.setViewportSize({ width: 1600, height: 1000 })
})

async function openAgain(): Promise<void> {
  await page.getByRole('button', { name: 'Home' }).click()
  await page.getByRole('button', { name: 'History' }).click()
  await page.getByRole('button', { name: path.basename(folder) }).first().click()
  await chooseSeries(page, 'Thorax 1')
}

it('what another window has saved shows once the study is opened again', async () => {
  const write = (op: VolumeStoreOp) => page.evaluate(([study, change]) => vexa.volumeMeasure.apply(study, change), ['1.2.826.0.1.3680043.10.1.1', op] as const)
  await write({ type: 'upsertMany', records: [{ ...lesion('other'), seriesInstanceUID: '1.2.826.0.1.3680043.10.1.1.1' }] })
  await openAgain()
  await page.getByRole('button', { name: 'Saved 3' }).waitFor()
  await write({ type: 'remove', id: 'other' })
})

it('says that the saved lesions cannot be read, before new ones are measured', async () => {
  const [name] = await readdir(store())
  const file = path.join(store(), name!)
  const whole = await readFile(file)
  await writeFile(file, whole.subarray(0, 100))
  await openAgain()
  await page.getByRole('button', { name: 'Volume Measurement' }).click()
  await shows(/^Saved measurements file was unreadable/)
  await writeFile(file, whole)
})

it('a saved lesion comes back after a restart as it was, with the name that was typed last', async () => {
  await openAgain()
  await page.getByRole('button', { name: 'Saved 2' }).click()
  await page.getByRole('dialog', { name: 'Saved lesions' }).getByRole('button', { name: 'Edit' }).first().click()
  await panel().getByRole('textbox', { name: 'Name' }).fill('Cyst on the left')
  await program.close()
  program = await startProgram({ path: folder, userData, env: LARGER_SCREEN })
  page = program.page
  await chooseSeries(page, 'Thorax 1')
  await page.getByRole('button', { name: 'Saved 2' }).click()
  const saved = page.getByRole('dialog', { name: 'Saved lesions' })
  await saved.getByText('Cyst on the left').waitFor()
  await saved.getByRole('button', { name: /^Lesion 1/ }).dblclick()
  await saved.getByRole('button', { name: 'Close' }).click()
  // What was switched on stays on the image, so that another cell can show its own beside it.
  await page.locator('[data-qa="lesions"] path').first().waitFor()
  await page.getByRole('button', { name: 'Saved 2' }).click()
  await saved.getByRole('button', { name: 'Edit' }).nth(1).click()
  await shows('Manual: 5 slices')
  await shows(/^3\.[89]\d cm³$/)
  expect(await panel().getByRole('button', { name: 'Save changes' }).count()).toBe(0)
  expect(new Set(await saved.locator('li i').evaluateAll((signs) => signs.map((sign) => (sign as HTMLElement).style.background))).size).toBe(2)
  await saved.getByRole('button', { name: 'Edit' }).first().click()
  await shows('A = 40.0 mm')
  await shows('C = 5 × 2.50 mm = 12.5 mm')
  // A press on its name leads to a lesion that is open, instead of hiding it, also if the image has been moved away.
  await goTo(1)
  const cell = (await page.locator('.ov-stack-viewport').first().boundingBox())!
  for (let times = 0; times < 2; times++) {
    await page.mouse.move(cell.x + cell.width / 2, cell.y + cell.height * 0.1)
    await page.mouse.down({ button: 'middle' })
    await page.mouse.move(cell.x + cell.width / 2, cell.y + cell.height * 0.8, { steps: 3 })
    await page.mouse.up({ button: 'middle' })
  }
  await saved.getByRole('button', { name: /^Cyst on the left/ }).click()
  const slices = page.getByRole('region', { name: 'Viewport 1' }).getByRole('slider', { name: 'Slice scroller' })
  await eventually('the slice with the lesion', async () => (await slices.getAttribute('aria-valuenow')) !== '1')
  await eventually('the lesion in sight', async () => {
    const { y = Infinity } = (await page.locator('[data-qa="lesions"] path').first().boundingBox()) ?? {}
    return y < cell.y + cell.height
  })
  // So does the next one, once the user has gone on.
  await goTo(1)
  await saved.getByRole('button', { name: /^Cyst on the left/ }).click()
  await eventually('the slice with the lesion again', async () => (await slices.getAttribute('aria-valuenow')) !== '1')
  // Undo brings all of a deleted lesion back.
  for (let press = 0; press < 2; press++) await saved.getByRole('button', { name: 'Delete', exact: true }).nth(1).click()
  await panel().getByText(/^3\.[89]\d cm³$/).waitFor({ state: 'detached' })
  await page.keyboard.press('Control+z')
  await saved.getByRole('button', { name: /^Lesion 1/ }).waitFor()
  await shows('Manual: 5 slices')
  expect(await panel().getByRole('button', { name: 'Save result' }).count()).toBe(0)
  // It comes back to its place.
  for (let press = 0; press < 2; press++) await saved.getByRole('button', { name: 'Delete', exact: true }).first().click()
  await page.getByRole('button', { name: 'Saved 1' }).waitFor()
  await page.keyboard.press('Control+z')
  await saved.getByRole('listitem').first().getByText('Cyst on the left').waitFor()
  // All of them also come back to the image.
  await saved.getByRole('button', { name: 'Hide all' }).waitFor()
  await saved.getByRole('button', { name: 'Delete all' }).click()
  await saved.getByRole('button', { name: 'Delete', exact: true }).first().click()
  await saved.getByRole('listitem').first().waitFor({ state: 'detached' })
  await page.keyboard.press('Control+z')
  await saved.getByRole('button', { name: 'Hide all' }).waitFor()
  await page.getByRole('button', { name: 'Saved 2' }).waitFor()
})

const otherWindow = async () => {
  await spawnProgram({ path: folder, userData }).ended()
  const other = await eventually('the second window', () => program.browser.contexts()[0]!.pages().find((each) => each !== page && each.url().includes('/index.html')))
  await chooseSeries(other, 'Thorax 1')
  return other
}

const storedSlices = async () => {
  const [name] = await readdir(store())
  const { results } = JSON.parse(await readFile(path.join(store(), name!), 'utf8')) as VolumeMeasurementsLoad
  return results.filter(({ method }) => method === 'slice').map(({ outlines }) => outlines.map(({ sopInstanceUID }) => Number(sopInstanceUID.split('.').at(-1))).toSorted((a, b) => a - b))
}

it('two windows that change the same saved lesion lose the slices of neither', async () => {
  const first = page
  const second = await otherWindow()
  const outlineIn = async (window: Page, slice: number) => {
    page = window
    await page.bringToFront()
    if ((await page.getByRole('dialog', { name: 'Saved lesions' }).count()) === 0) await page.getByRole('button', { name: 'Saved 2' }).click()
    await page.getByRole('dialog', { name: 'Saved lesions' }).getByRole('button', { name: 'Edit' }).nth(1).click()
    await shows('Manual: 5 slices')
    await panel().getByRole('radio', { name: 'Pen' }).click()
    await goTo(slice)
    await drag(...circle(9))
    await shows('Manual: 6 slices')
  }
  await outlineIn(first, 9)
  await outlineIn(second, 15)
  // Both are pressed at the same moment, so that neither window has heard of the other one's save.
  const windows = [first, second]
  await Promise.all(windows.map((window) => window.getByRole('button', { name: 'Save changes' }).evaluate((button: HTMLElement) => button.click())))
  const question = (window: Page) => window.getByText(/^This lesion has been saved in another window/)
  page = await eventually('the question in one of the windows', async () => {
    for (const window of windows) if (await question(window).isVisible()) return window
    return undefined
  })
  const [other] = windows.filter((window) => window !== page)
  await other!.getByRole('button', { name: 'Save changes' }).waitFor({ state: 'detached' })
  expect(await question(other!).count()).toBe(0)
  await page.bringToFront()
  expect(await panel().getByRole('button', { name: 'Save changes' }).count()).toBe(0)
  await press('Keep both')
  await page.getByRole('button', { name: 'Saved 3' }).waitFor()
  const [theirs, mine] = await eventually('both versions', async () => {
    const stored = await storedSlices()
    return stored.length === 2 ? stored : undefined
  })
  expect([theirs!.length, mine!.length]).toEqual([6, 6])
  expect(theirs).not.toEqual(mine)
  page = first
  await page.bringToFront()
  await second.close()
  await panel().getByRole('radio', { name: /^Cyst/ }).click()
})

it('what one window is told not to store, no other one writes', async () => {
  const other = await otherWindow()
  const remembers = (window: Page) => window.getByRole('checkbox', { name: 'Remember my measurements' })
  await other.getByRole('button', { name: 'Saved 3' }).click()
  for (const wanted of [false, true]) {
    // The box changes once the lesions held on screen are written, which the browser's own way of checking does not wait for.
    await remembers(page).click()
    await eventually('the other window', async () => (await remembers(other).isChecked()) === wanted)
    if (wanted) continue
    // A lesion that the file has already is safe. One that is saved now is not, which is told before and after.
    const warning = panel().getByText(/^“Remember my measurements” is off/)
    expect(await warning.count()).toBe(0)
    await press(/^Last slice/)
    await warning.waitFor()
    await save('Save changes')
    await warning.waitFor()
  }
  await panel().getByText(/^“Remember my measurements” is off/).waitFor({ state: 'detached' })
  await other.close()
})

it('a window with a lesion that is not saved does not close unasked', async () => {
  // Without a listener Playwright would answer the browser's question itself, sometimes before the host.
  page.on('dialog', () => {})
  await press(/^First slice/)
  await shows('Save changes')
  await page.close({ runBeforeUnload: true })
  await answer('Cancel')
  // By the time the host answers, it has also heard of the "Cancel". Before, it would take the next wish to close for the same.
  await page.evaluate(() => vexa.getAppVersion())
  await page.close({ runBeforeUnload: true })
  await answer('Discard')
  // After the third window the program asks for a rating.
  await clickLast(page.getByRole('button', { name: 'Not now' }))
  await program.ended()
})

it('an unsaved lesion outlives the end of the session, unless the user has it discarded or wants nothing stored', async () => {
  const begin = async () => {
    await program.close()
    // The lesion comes back with its series, so that is the only one here.
    program = await startProgram({ path: path.join(folder, 'Thorax 1'), userData, env: LARGER_SCREEN })
    page = program.page
  }
  const copies = () => readdir(path.join(userData, 'unsaved-lesions')).catch(() => [])
  const isCopied = (wanted: boolean) => eventually(wanted ? 'a copy' : 'no copy', async () => (await copies()).length === (wanted ? 1 : 0))
  await begin()
  await page.getByRole('button', { name: 'Volume Measurement' }).click()
  await start('slice')
  await panel().getByRole('radio', { name: 'Pen' }).click()
  await goTo(9)
  await drag(...circle(10))
  await isCopied(true)
  await goTo(10)
  await drag(...circle(10))
  await shows('Manual: 2 slices')
  process.kill(program.processId, 'SIGTERM')
  expect(await program.ended()).toBe(0)

  await begin()
  await page.getByText(/^Volume measurements that you had not saved/).waitFor()
  await page.getByRole('button', { name: 'OK' }).click()
  await page.getByRole('button', { name: 'Volume Measurement' }).click()
  await shows('Manual: 2 slices')
  await save('Save result')
  await isCopied(false)
  await panel().getByRole('radio', { name: 'Pen' }).click()
  await drag(...circle(8))
  await isCopied(true)
  await page.getByRole('button', { name: /^Saved/ }).click()
  const remember = page.getByRole('checkbox', { name: 'Remember my measurements' })
  for (const wanted of [false, true]) {
    await remember.click()
    await isCopied(wanted)
  }
  await page.getByRole('button', { name: 'Home' }).click()
  await answer('Discard')
  await isCopied(false)
})
