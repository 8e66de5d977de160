/** Nothing that the user has drawn goes without a question, and he is asked once for all of it. Nor does a folder that he drops too early. */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import type { Locator, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { makeSeries } from './dicom/make-series.ts'
import { writeDicomFiles } from './dicom/write-files.ts'
import { openWindow, untilReady } from './open-series.ts'
import { clickLast, eventually, startProgram, type RunningProgram } from './start-program.ts'

let folder: string
let program: RunningProgram

/** Starts without any settings of the tests, and opens the study by a drop on the greeting, before any of the page's modules is there. */
async function start(): Promise<Page> {
  program = await startProgram({ userData: path.join(folder, 'data'), isFirstStart: true })
  const { page } = program
  const session = await page.context().newCDPSession(page)
  const data = { items: [], files: [path.join(folder, 'study')], dragOperationsMask: 1 }
  let isWaiting = false
  session.on('Fetch.requestPaused', () => void (isWaiting = true))
  await session.send('Fetch.enable', { patterns: [{ urlPattern: '*/assets/*' }] })
  await page.evaluate(() => location.reload())
  await eventually('the modules to be asked for', () => isWaiting)
  await page.locator('.splash').waitFor()
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const) await session.send('Input.dispatchDragEvent', { type, x: 600, y: 300, data })
  await session.send('Fetch.disable')
  await page.getByText('Slice 1').waitFor()
  return page
}

beforeAll(async () => {
  folder = await mkdtemp(path.join(tmpdir(), 'orvelle-leaving-'))
  await writeDicomFiles(path.join(folder, 'study'), makeSeries({ slices: 64 }, { Rows: 64, Columns: 64, PixelSpacing: [1, 1] }))
  const page = await start()
  await page.getByRole('button', { name: 'I understand, continue' }).click()
})
afterAll(async () => {
  await program?.close()
  await rm(folder, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 })
})

const question = (page: Page) => page.getByRole('alertdialog', { name: 'You would lose your work' })
const lengths = (view: Locator) => view.locator('.svg-layer').getByText(/mm$/)

/** Draws a line with the tool that is chosen. */
async function draw(view: Locator): Promise<void> {
  const page = view.page()
  const before = await lengths(view).count()
  const { x, y, width, height } = (await view.boundingBox())!
  await page.mouse.move(x + 0.35 * width, y + 0.4 * height)
  await page.mouse.down()
  await page.mouse.move(x + 0.65 * width, y + 0.45 * height, { steps: 4 })
  await page.mouse.up()
  await eventually('the length', async () => (await lengths(view).count()) > before)
}

async function drawInCell(page: Page): Promise<Locator> {
  const cell = page.getByRole('region', { name: 'Viewport 1' })
  await untilReady(cell)
  await cell.press('Enter')
  await page.keyboard.press('b')
  // The tools of the section lie over the image.
  await page.keyboard.press('Escape')
  const view = cell.locator('.ov-stack-viewport')
  await draw(view)
  return view
}

/** Closes the window as a user does with its own button, so that the page may ask first. */
async function closeWindow(page: Page): Promise<void> {
  page.on('dialog', () => {})
  // By the time the host answers, it has also heard of the last drawing.
  await page.evaluate(() => vexa.getAppVersion())
  await page.close({ runBeforeUnload: true })
}

const button = (page: Page, name: string) => page.getByRole('toolbar').getByRole('button', { name }).first()

/** Leaves the window with its own button, and answers what the user is told that he loses. */
async function leave(window: Page, exit: string): Promise<string> {
  await button(window, exit).click()
  const lost = await question(window).getByRole('listitem').innerText()
  await clickLast(question(window).getByRole('button', { name: 'Leave anyway' }))
  await eventually('the window to close', () => window.isClosed())
  return lost
}

it('counts a freehand cut and a line along a vessel as work', async () => {
  const volume = await openWindow(button(program.page, 'Open 3D'))
  await volume.getByRole('button', { name: 'Open light' }).click()
  await button(volume, 'Scalpel (freehand cut)').click()
  // This text comes with the picture. Nothing can be cut before.
  await volume.getByText('Scalpel · draw to cut').waitFor()
  const view = volume.locator('#volume3d-view')
  await view.locator('canvas[aria-busy=false]').waitFor()
  const whole = await view.screenshot()
  const { x, y, width, height } = (await view.boundingBox())!
  await volume.mouse.move(x + 0.4 * width, y + 0.4 * height)
  await volume.mouse.down()
  for (const [across, down] of [[0.6, 0.4], [0.6, 0.6], [0.4, 0.6]] as const) await volume.mouse.move(x + across * width, y + down * height, { steps: 4 })
  await volume.mouse.up()
  // A loop is a cut once it has taken something away.
  await eventually('the cut', async () => !(await view.screenshot()).equals(whole))
  expect(await leave(volume, 'Exit 3D')).toBe('1 freehand cut')

  const curved = await openWindow(button(program.page, 'Open curved'))
  await curved.getByRole('button', { name: 'Got it' }).last().click()
  const reference = curved.locator('[data-plane="coronal"] canvas').first()
  await reference.waitFor()
  await curved.getByText('Building volume').waitFor({ state: 'detached' })
  for (const points of [1, 2]) {
    await reference.click({ position: { x: 150, y: 100 + 100 * points } })
    await eventually('the point', async () => (await curved.locator('[data-point]').count()) === points)
  }
  expect(await leave(curved, 'Exit')).toBe('1 centerline')
})

it('asks before drawings go, in whichever window they are, until the user does not want to be asked any more', async () => {
  const { page } = program
  const home = page.getByRole('button', { name: 'Home' })
  const view = await drawInCell(page)
  await home.click()
  await question(page).getByText('1 length').waitFor()
  // A press beside the buttons leaves the keys where they are.
  await question(page).getByText('this is lost').click()
  await page.keyboard.press('Enter')
  await question(page).waitFor({ state: 'detached' })
  expect(await lengths(view).count()).toBeGreaterThan(0)
  await closeWindow(page)
  await question(page).getByRole('button', { name: 'Stay' }).click()

  const mpr = await openWindow(button(page, 'Open MPR'))
  await mpr.getByRole('button', { name: /^Length$/ }).click()
  const plane = mpr.locator('[data-plane="axial"] [data-view]')
  await mpr.getByText('Building volume').waitFor({ state: 'detached' })
  await draw(plane)
  await closeWindow(mpr)
  await question(mpr).getByText('1 length').waitFor()
  await mpr.keyboard.press('Escape')
  await question(mpr).waitFor({ state: 'detached' })
  expect(await lengths(plane).count()).toBeGreaterThan(0)

  await home.click()
  await question(page).getByText('2 lengths').waitFor()
  await question(page).getByRole('checkbox').check()
  // Many people press everything twice. The second press must not open a ZIP file by the button that appears there.
  await question(page).getByRole('button', { name: 'Leave anyway' }).dblclick()
  await page.getByRole('button', { name: 'Open folder' }).waitFor()
  await eventually('the other window to close', () => mpr.isClosed())
  expect(program.output()).not.toContain('[dialog]')

  await program.close()
  const next = await start()
  await drawInCell(next)
  await next.getByRole('button', { name: 'Home' }).click()
  await next.getByRole('button', { name: 'Open folder' }).waitFor()
})
