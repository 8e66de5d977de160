/** A user drops a folder onto the window and arranges its series side by side. */
import { mkdtemp, readdir, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { makeSeries } from './dicom/make-series.ts'
import { writeDicomFiles } from './dicom/write-files.ts'
import { tapKey, untilReady } from './open-series.ts'
import { eventually, startProgram, type RunningProgram } from './start-program.ts'

const SLICES = { Axial: 3, Coronal: 9, Sagittal: 4, Oblique: 5, Late: 2 }

let folder: string
let program: RunningProgram
let page: Page

const cell = (number: number) => page.getByRole('region', { name: `Viewport ${number}` })
const layout = (name: string) => page.getByRole('toolbar').getByRole('button', { name })
/** The series that the cells show, in the order of the cells. */
const shown = async () => {
  const texts = await page.getByRole('region', { name: /^Viewport/ }).allInnerTexts()
  return texts.map((text) => Object.keys(SLICES).find((name) => text.includes(name)))
}
const shows = (series: readonly (string | undefined)[]) =>
  eventually(series.join(), async () => (await shown()).join() === series.join()).catch(async (error: unknown) => {
    throw new Error(`The cells show ${(await shown()).join()}`, { cause: error })
  })

/** Files that the system's file manager drags. The answer tells the window one step of the drag. */
async function dragOf(...files: string[]) {
  const session = await page.context().newCDPSession(page)
  const data = { items: [], files, dragOperationsMask: 1 }
  return (type: 'dragEnter' | 'dragOver' | 'drop') => session.send('Input.dispatchDragEvent', { type, x: 600, y: 300, data })
}

async function drop(...files: string[]): Promise<void> {
  const drag = await dragOf(...files)
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const) await drag(type)
}

beforeAll(async () => {
  folder = await mkdtemp(path.join(tmpdir(), 'orvelle-window-'))
  for (const [index, [name, slices]] of Object.entries(SLICES).entries()) {
    const attributes = { SeriesNumber: index + 1, SeriesDescription: name, Rows: 32, Columns: 32 }
    await writeDicomFiles(path.join(folder, name), makeSeries({ slices }, attributes))
  }
  program = await startProgram()
  page = program.page
  await page.setViewportSize({ width: 1280, height: 800 })
})

afterAll(async () => {
  await program?.close()
  await rm(folder, { recursive: true, force: true })
})

beforeEach(async () => {
  await page.getByRole('button', { name: 'Open folder' }).waitFor()
  await drop(folder)
  await cell(1).getByText('Slice 1').waitFor()
  await page.getByRole('button', { name: 'Cancel' }).waitFor({ state: 'detached' })
  return async () => {
    await page.getByRole('button', { name: 'Home' }).click()
  }
})

it('puts the next series beside the one on screen, each once, and tells scripts what the cells hold', async () => {
  const [first] = await shown()
  await page.evaluate(() => localStorage.setItem('orvelle.e2eDiagnostics', '1'))
  await layout('Four-up grid').click()
  const others = Object.keys(SLICES).filter((name) => name !== first)
  await shows([first, ...others.slice(0, 3)])
  const held = () => page.evaluate(() => (globalThis as { __orvelleReadStackDiag?: () => { imageIds: number }[] }).__orvelleReadStackDiag!().map(({ imageIds }) => imageIds))
  await expect.poll(held).toEqual(others.slice(0, 3).map((name) => SLICES[name as keyof typeof SLICES]))
  await page.evaluate(() => localStorage.removeItem('orvelle.e2eDiagnostics'))
})

it('puts a chosen series into the active cell and a dragged one where it is dropped', async () => {
  const [first] = await shown()
  await layout('Two viewports side by side').click()
  await cell(2).click()
  await page.getByText('#5 Late').click()
  await shows([first, 'Late'])
  await page.getByText('#4 Oblique').dragTo(cell(1))
  await shows(['Oblique', 'Late'])
  expect(await cell(2).getAttribute('aria-current')).toBe('true')
  await untilReady(cell(2))
  await tapKey(page, 'ArrowDown')
  await cell(2).getByText('Slice 2 / 2').waitFor()
})

it('activates a cell with the space bar, and leads the keys to controls in sight only', async () => {
  await layout('Two viewports side by side').click()
  await cell(2).getByText('Slice 1').waitFor()
  await cell(2).focus()
  const play = cell(2).getByRole('button', { name: 'Play' })
  expect([await cell(2).getAttribute('aria-current'), await play.count()]).toEqual([null, 0])
  await page.keyboard.press('Space')
  await play.waitFor()
  expect([await cell(1).getAttribute('aria-current'), await page.getByRole('button', { name: 'Pause' }).count()]).toEqual([null, 0])
})

it('scrolls the next study with the keys, whichever button has opened it', async () => {
  await program.answerDialog(path.join(folder, 'Coronal'))
  // Many people press everything twice, and the menu stays open.
  await page.getByRole('navigation').getByRole('button', { name: 'Open', exact: true }).dblclick()
  await page.getByRole('menuitem', { name: 'Open folder' }).click()
  await cell(1).getByText('Slice 1 / 9').waitFor()
  await eventually('the next slice', async () => {
    await tapKey(page, 'ArrowDown')
    return !(await cell(1).getByText('Slice 1 / 9').count())
  })
})

it('keeps the look of a series while its cell is away', async () => {
  await layout('Two viewports side by side').click()
  await cell(2).click()
  await page.getByText('#2 Coronal').click()
  await shows([(await shown())[0], 'Coronal'])
  await cell(2).getByText('Slice 1 / 9').waitFor()
  await page.keyboard.press('End')
  await cell(2).getByText('Slice 9 / 9').waitFor()
  const scale = () => cell(2).locator('.svg-layer text').textContent()
  const whole = await scale()
  for (let step = 0; step < 3; step++) await cell(2).getByRole('button', { name: 'Zoom in' }).click()
  await eventually('a larger image', async () => (await scale()) !== whole)
  const zoomed = await scale()
  await layout('Single viewport').click()
  await cell(2).waitFor({ state: 'detached' })
  await layout('Two viewports side by side').click()
  await cell(2).getByText('Slice 9 / 9').waitFor()
  await eventually('the same zoom', async () => (await scale()) === zoomed)
})

it('notices a drop just before which the pointer has moved, which is the order of GTK file managers', async () => {
  const drag = await dragOf(folder)
  const hint = page.getByText('Drop to open')
  const last = await page.evaluateHandle(() => {
    const entered: { target?: EventTarget | null } = {}
    addEventListener('dragenter', ({ target }) => (entered.target = target))
    return entered
  })
  await drag('dragEnter')
  await hint.waitFor()
  await drag('dragOver')
  await page.mouse.move(601, 301)
  await hint.waitFor({ state: 'hidden' })
  // The browser drops on the element that the drag has entered last. Its debugging port would first announce the drag anew.
  await last.evaluate(({ target }) => {
    const dataTransfer = new DataTransfer()
    dataTransfer.items.add(new File([], 'made by the page'))
    target!.dispatchEvent(new DragEvent('drop', { bubbles: true, cancelable: true, dataTransfer }))
  })
  // A file without a path is refused, which only a window that has heard of the drop can say.
  await page.getByRole('alertdialog').getByText('cannot be opened here').waitFor()
  await page.keyboard.press('Escape')
  await page.getByRole('alertdialog').waitFor({ state: 'detached' })
})

it('notices a drop on what was replaced after the drag had come upon it', async () => {
  await page.evaluate(() => {
    const dataTransfer = new DataTransfer()
    dataTransfer.items.add(new File([], 'made by the page'))
    const entered = document.body.appendChild(document.createElement('div'))
    const drag = (type: string) => entered.dispatchEvent(new DragEvent(type, { bubbles: true, cancelable: true, dataTransfer }))
    drag('dragenter')
    entered.remove()
    drag('drop')
  })
  await page.getByRole('alertdialog').getByText('cannot be opened here').waitFor()
  await page.keyboard.press('Escape')
  await page.getByRole('alertdialog').waitFor({ state: 'detached' })
})

it('opens all that is dropped together: files of several folders, and a folder beside them', async () => {
  const files = await Promise.all(['Axial', 'Coronal', 'Sagittal'].map(async (name) => path.join(folder, name, (await readdir(path.join(folder, name)))[0]!)))
  await drop(...files, path.join(folder, 'Late'))
  await page.getByRole('treeitem', { name: 'Late' }).waitFor()
  await page.getByText('Images: 5').waitFor()
  await page.getByRole('treeitem', { name: 'Coronal' }).click()
  await cell(1).getByText('Coronal').first().waitFor()
  await cell(1).getByText('Slice 1').waitFor()
})

it('keeps the study that was chosen in the history, though a second press comes as it takes the place of the list', async () => {
  const home = page.getByRole('button', { name: 'Home' })
  const history = page.getByRole('button', { name: 'History' })
  for (const name of ['Axial', 'Late']) {
    await home.click()
    await history.click()
    await drop(path.join(folder, name))
    await cell(1).getByText(name).first().waitFor()
    // An image without the list of its study could not be changed for another.
    expect(await history.getAttribute('aria-pressed')).toBe('false')
  }
  await home.click()
  await history.click()
  const entry = (name: string) => page.getByRole('region', { name: 'Recent' }).getByRole('button', { name: `${name} Folder` })
  const { x, y, width, height } = (await entry('Axial').boundingBox())!
  // The second press comes in the moment in which the studies appear, however busy the machine is.
  const pressed = page.evaluate((place) => new Promise<void>((resolve) => {
    new MutationObserver((_, observer) => {
      if (!document.querySelector('[role="treeitem"]')) return
      observer.disconnect()
      document.elementFromPoint(...place)!.dispatchEvent(new MouseEvent('click', { bubbles: true }))
      resolve()
    }).observe(document.body, { childList: true, subtree: true })
  }), [x + width / 2, y + height / 2] as const)
  await entry('Late').click()
  await pressed
  await cell(1).getByText('Late').first().waitFor()
  await page.waitForTimeout(1000)
  expect(await page.getByRole('treeitem', { name: 'Late' }).count()).toBe(1)
})

it('deletes one entry of the history at a double click, though the next one takes its place', async () => {
  await page.getByRole('button', { name: 'History' }).click()
  const bins = page.getByRole('region', { name: 'Recent' }).getByRole('button', { name: 'Remove from the list' })
  const count = await bins.count()
  const { x, y } = (await bins.first().boundingBox())!
  await page.mouse.click(x + 5, y + 5)
  await expect.poll(() => bins.count()).toBe(count - 1)
  await page.mouse.down({ clickCount: 2 })
  await page.mouse.up({ clickCount: 2 })
  await page.waitForTimeout(500)
  expect(await bins.count()).toBe(count - 1)
  await page.getByRole('button', { name: 'Studies', exact: true }).click()
})

it('says why a drop is refused, and keeps the study', async () => {
  const before = await shown()
  await drop('/etc/hosts')
  await page.getByRole('alertdialog').getByText('cannot be opened here').waitFor()
  await page.keyboard.press('Escape')
  await page.getByRole('alertdialog').waitFor({ state: 'detached' })
  expect(await shown()).toEqual(before)
})

it('moves nothing under the hand that has pressed a button, and keeps the keys where they were', async () => {
  const leftOf = async (name: string) => Math.round((await layout(name).boundingBox())!.x)
  const before = await leftOf('Four-up grid')
  await layout('Four-up grid').click()
  expect(await leftOf('Four-up grid')).toBe(before)
  await page.mouse.move(600, 500)
  const toolbar = page.getByRole('toolbar', { name: 'Viewport layout' })
  await expect.poll(() => toolbar.evaluate((element) => {
    const [first, last] = [element.firstElementChild!, element.lastElementChild!].map((end) => end.getBoundingClientRect())
    const { left, right } = element.parentElement!.getBoundingClientRect()
    return Math.abs(first!.left - left - (right - last!.right))
  })).toBeLessThan(3)
  await layout('Single viewport').click()
  await page.mouse.move(600, 500)
  await expect.poll(() => leftOf('Four-up grid')).toBe(before)
  // Each tap of a finger ends with its leaving, before the button is pressed.
  const screen = await page.context().newCDPSession(page)
  for (const name of ['Four-up grid', 'Linked scroll']) {
    const { x, y, width, height } = (await layout(name).boundingBox())!
    await screen.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [{ x: x + width / 2, y: y + height / 2 }] })
    await screen.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
    await layout('Linked scroll').and(page.locator(`[aria-pressed="${name === 'Linked scroll'}"]`)).waitFor()
  }
  expect(await leftOf('Four-up grid')).toBe(before)
  await layout('Linked scroll').click()
  await layout('Single viewport').click()
  await page.mouse.move(600, 500)
  await expect.poll(() => leftOf('Four-up grid')).toBe(before)

  // The second click of a double click must not pin the panel.
  await page.getByRole('button', { name: 'Show details panel' }).dblclick()
  expect(await page.getByRole('button', { name: 'Pin details panel' }).getAttribute('aria-pressed')).toBe('false')
  for (const name of ['Hide details panel', 'Hide study list', 'Show study list']) await page.getByRole('button', { name }).press('Enter')
  expect(await page.evaluate(() => document.activeElement!.ariaLabel)).toBe('Hide study list')
})

it('keeps the buttons of the layout toolbar and of the tools in sight in the smallest window', async () => {
  await page.setViewportSize({ width: 960, height: 640 })
  await page.getByRole('button', { name: 'Show details panel' }).click()
  await layout('Two viewports side by side').click()
  await page.mouse.move(500, 500)
  const hidden = () => page.getByRole('toolbar', { name: 'Viewport layout' }).evaluate((toolbar) => {
    const room = toolbar.closest('main')!.getBoundingClientRect()
    const buttons = [...toolbar.querySelectorAll('button')].map((button) => ({ name: button.ariaLabel, place: button.getBoundingClientRect() }))
    return buttons.filter(({ place }) => place.left < room.left || place.right > room.right).map(({ name }) => name)
  })
  await expect.poll(hidden).toEqual([])
  await page.getByRole('toolbar', { name: 'Viewport tools' }).getByRole('button', { name: 'Style' }).click()
  const outOfReach = await page.getByRole('dialog', { name: 'Style' }).evaluate((panel) => [...panel.querySelectorAll('button')].filter((button) => {
    const { x, y, width, height } = button.getBoundingClientRect()
    return !button.contains(document.elementFromPoint(x + width / 2, y + height / 2))
  }).length)
  expect(outOfReach).toBe(0)
  await page.keyboard.press('Escape')
  await page.getByRole('button', { name: 'Hide details panel' }).click()

  await page.setViewportSize({ width: 1024, height: 640 })
  const foot = page.getByRole('contentinfo')
  const path = (await foot.getByText(folder).locator('..').boundingBox())!
  const about = (await foot.getByText('Not for diagnosis').boundingBox())!
  const atPath = await page.evaluate(([x, y]) => document.elementFromPoint(x!, y!)?.textContent, [path.x + path.width - 2, path.y + path.height / 2])
  expect(atPath).toBe(folder)
  expect(path.x + path.width).toBeLessThanOrEqual(about.x)
  await page.setViewportSize({ width: 1280, height: 800 })
})

it('shows the playback bar also where the screen has room for little, because it magnifies everything', async () => {
  await page.setViewportSize({ width: 960, height: 520 })
  await page.mouse.move(20, 20)
  const opacity = () => page.locator('[data-qa="viewport-bottom-bars"]').first().evaluate((bars) => getComputedStyle(bars).opacity)
  await layout('Four-up grid').click()
  await expect.poll(opacity).toBe('0')
  await layout('Single viewport').click()
  await expect.poll(opacity).toBe('1')
  await page.setViewportSize({ width: 1280, height: 800 })
})
