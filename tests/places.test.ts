/** Wherever the program leads a cell, the pixels of the picture must say that it is there. */
import { mkdir, mkdtemp, readdir, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { buffer } from 'node:stream/consumers'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { fromBufferPromise } from 'yauzl'
import { completeAttributes, makeDicom } from './dicom/make-dicom.ts'
import { BLOCK_MM, EDGE_MM, makePlacePhantom, planeInPicture } from './dicom/make-place-phantom.ts'
import { report, reportItem } from './dicom/make-report.ts'
import { writeFiles } from './dicom/write-files.ts'
import { nextCopy } from './next-copy.ts'
import { fillCells, openWindow, pressThere, tapKey, untilReady } from './open-series.ts'
import { canvasWith } from './saved-picture.ts'
import { crashGraphics, eventually, startProgram, type RunningProgram } from './start-program.ts'

/** The slices of the series "Body" lie this far apart. */
const GAP_MM = 2
/** Rebuilt planes open in the middle of the body. */
const MIDDLE = { x: 'x 26', y: 'y 26' }
/** Neither of these slices, counted from 1, can be shown. */
const DAMAGED = [21, 22]

let folder: string
let program: RunningProgram
let page: Page

const cell = (number: number) => page.getByRole('region', { name: `Viewport ${number}` })
const button = (name: string) => page.getByRole('toolbar', { name: 'Viewport layout' }).getByRole('button', { name })
const plane = (number: number, name: string) => pressThere(cell(number).getByRole('radio', { name: new RegExp(`^${name}`) }))
/** Clicks above the image, where no tool takes the click. */
const use = (number: number) => cell(number).click({ position: { x: 100, y: 6 } })

/** The greys along two lines of a canvas, which cross all kinds of blocks. */
const greysOf = (canvas: HTMLCanvasElement) => {
  const { data } = canvas.getContext('2d')!.getImageData(0, 0, canvas.width, canvas.height)
  const side = Math.min(canvas.width, canvas.height)
  const [left, top] = [(canvas.width - side) / 2, (canvas.height - side) / 2]
  return Array.from({ length: 60 * 60 }, (_, at) => {
    const [x, y] = [(at % 60) + 0.5, Math.floor(at / 60) + 0.5].map((place) => (place / 60) * side) as [number, number]
    return data[(Math.floor(top + y) * canvas.width + Math.floor(left + x)) * 4]!
  })
}
/** The same for a saved or copied picture. */
const greysOfPicture = async (image: Buffer) => (await canvasWith(page, image)).evaluate(greysOf)
const seenIn = async (number: number) => planeInPicture(await cell(number).locator('.ov-stack-viewport canvas').evaluate(greysOf))
/** Waits until the pixels of a cell say that it shows this plane, and then looks whether they still do. */
async function shows(number: number, wanted: string): Promise<void> {
  let last: string | undefined
  await eventually(`${wanted} in cell ${number}`, async () => (last = await seenIn(number)) === wanted).catch((error: Error) => {
    throw new Error(`${error.message}: it shows ${last}`)
  })
  await page.waitForTimeout(300)
  expect(await seenIn(number)).toBe(wanted)
}
const scrollTo = async (number: number, slice: number) => {
  const bar = cell(number).getByRole('slider', { name: 'Slice scroller' })
  await bar.press('Home')
  await tapKey(page, 'ArrowDown', slice - 1)
}

beforeAll(async () => {
  folder = await mkdtemp(path.join(tmpdir(), 'orvelle-places-'))
  await mkdir(path.join(folder, 'target'))
  const body = { name: 'Body', number: 1 } as const
  const uidOf = (slice: number) => completeAttributes({ SeriesNumber: 1, InstanceNumber: slice }).SOPInstanceUID
  const named = [13, DAMAGED[0]!].map((slice) => reportItem('IMAGE', undefined, { ReferencedSOPSequence: [{ ReferencedSOPInstanceUID: uidOf(slice) }] }))
  const files = [
    ...makePlacePhantom(body).map(([name, file], index) => [name, DAMAGED.includes(index + 1) ? file.subarray(0, -200) : file] as const),
    ...makePlacePhantom({ name: 'Side', number: 2, along: ['y', 'z'] }),
    ...makePlacePhantom({ name: 'Thick', number: 3, sliceMm: 10 }),
  ]
  await writeFiles(path.join(folder, 'study'), {
    ...Object.fromEntries(files),
    KO: makeDicom(report('Of interest', named, { SOPClassUID: '1.2.840.10008.5.1.4.1.1.88.59', Modality: 'KO', SeriesNumber: 9 })),
  })
  program = await startProgram({ path: path.join(folder, 'study') })
  page = program.page
  await page.setViewportSize({ width: 1280, height: 1000 })
  await page.getByText('Patients: 1').waitFor()
  await button('Four-up grid').click()
  await fillCells(page, ['Body', 'Side', 'Thick'])
})

afterAll(async () => {
  await program?.close()
  await rm(folder, { recursive: true, force: true })
})

beforeEach(async () => {
  await button('Single viewport').click()
  await button('Four-up grid').click()
  for (const [number, first] of [[1, 'z 0'], [2, 'x 0'], [3, 'z 0']] as const) {
    await use(number)
    await untilReady(cell(number))
    if (number === 1) await plane(number, 'Axial')
    await cell(number).getByRole('slider', { name: 'Slice scroller' }).press('Home')
    await shows(number, first)
  }
  await use(1)
})

it('leads to a key image from any plane, marks no other slice as one, and says so if it cannot be shown', async () => {
  if (!(await page.getByRole('treeitem', { name: /slice 13/ }).count())) await page.getByText('Key images (2)').click()
  await plane(1, 'Sagittal')
  await shows(1, MIDDLE.x)
  await scrollTo(1, 13)
  await shows(1, 'x 24')
  const badge = cell(1).getByText('Key image', { exact: true })
  expect(await badge.count()).toBe(0)
  // A clip that plays must not go on from there.
  await use(1)
  await page.keyboard.press('Space')
  await cell(1).getByRole('button', { name: 'Pause' }).waitFor({ state: 'attached' })
  await page.getByRole('treeitem', { name: /slice 13/ }).click()
  await shows(1, 'z 24')
  await badge.waitFor()
  await page.getByRole('treeitem', { name: new RegExp(`slice ${DAMAGED[0]}`) }).click()
  await page.getByText(`Slice ${DAMAGED[0]} cannot be shown.`).waitFor()
  await page.keyboard.press('Escape')
})

it('brings a point into view on every plane, and marks it there, also once the user has scrolled on', async () => {
  const cross = (number: number) => cell(number).locator('[data-qa=patient-cursor] path')
  const isMarked = async (number: number) => (await cross(number).getAttribute('d')) !== ''
  const isFaint = async (number: number) => Number(await cross(number).getAttribute('opacity')) < 1
  await plane(1, 'Coronal')
  await shows(1, MIDDLE.y)
  await use(3)
  await button('3D cursor').click()
  const { x, y, width, height } = (await cell(3).locator('.ov-stack-viewport').boundingBox())!
  const pxPerMm = Math.min(width, height) / EDGE_MM
  // A pixel reaches from 1 mm before its place to 1 mm behind it.
  const at = (mmX: number, mmY: number) => [x + width / 2 + (mmX + 1 - EDGE_MM / 2) * pxPerMm, y + height / 2 + (mmY + 1 - EDGE_MM / 2) * pxPerMm] as const
  await page.mouse.click(...at(24, 44))
  await shows(1, 'y 44')
  await shows(2, 'x 24')
  expect([await isMarked(1), await isMarked(2), await isMarked(3)]).toEqual([true, true, true])
  // The acquired images of the cell show the point as well, and so does a series or a plane that comes only now.
  await use(1)
  await plane(1, 'Axial')
  await shows(1, 'z 0')
  await page.getByText('#2 Side').click()
  await shows(1, 'x 24')
  expect(await isMarked(1)).toBe(true)
  await page.getByText('#1 Body').click()
  await shows(1, 'z 0')
  await plane(1, 'Sagittal')
  await shows(1, 'x 24')
  // Cells that cross the one that scrolls stay with the point.
  await use(3)
  await cell(3).getByRole('slider', { name: 'Slice scroller' }).focus()
  await tapKey(page, 'ArrowDown')
  await shows(3, 'z 10')
  await shows(2, 'x 24')
  expect([await isMarked(2), await isMarked(3)]).toEqual([true, true])
  // Two centimetres from the point, the cross must not seem to mark what lies there.
  await cell(3).getByRole('slider', { name: 'Slice scroller' }).focus()
  await tapKey(page, 'ArrowDown')
  await shows(3, 'z 20')
  expect([await isFaint(2), await isFaint(3)]).toEqual([false, true])
})

it('shows a drawing on its own series alone, also where a plane of another one lies at the same place', async () => {
  const drawnIn = (number: number) => cell(number).locator('.ov-stack-viewport .svg-layer').getByText(/^L: /)
  await scrollTo(1, 13)
  await cell(1).press('Enter')
  await page.keyboard.press('b')
  // The tools of the section lie over the image.
  await page.keyboard.press('Escape')
  const { x, y, width, height } = (await cell(1).locator('.ov-stack-viewport').boundingBox())!
  await page.mouse.move(x + width * 0.45, y + height * 0.4)
  await page.mouse.down()
  await page.mouse.move(x + width * 0.6, y + height * 0.5, { steps: 4 })
  await page.mouse.up()
  await drawnIn(1).waitFor()
  await use(2)
  await plane(2, 'Axial')
  await shows(2, 'z 26')
  await cell(2).getByRole('slider', { name: 'Slice scroller' }).focus()
  await tapKey(page, 'ArrowDown')
  await shows(2, 'z 24')
  expect([await drawnIn(1).count(), await drawnIn(2).count()]).toEqual([1, 0])
  await plane(2, 'Sagittal')
  await use(1)
  await page.keyboard.press('Control+z')
})

it('scrolls rebuilt planes along with others, and past slices that cannot be shown to the nearest one', async () => {
  await button('Linked scroll').click()
  await plane(1, 'Sagittal')
  await shows(1, MIDDLE.x)
  await scrollTo(2, 7)
  await shows(1, 'x 12')
  await scrollTo(1, 25)
  await shows(2, 'x 48')
  // The acquired images of the cell follow behind the plane. Two of them, at 40 and 42 mm, are damaged.
  await scrollTo(3, 5)
  await shows(3, 'z 40')
  await use(1)
  await plane(1, 'Axial')
  await shows(1, 'z 38')
})

it('saves and copies what was asked for, also while that is still being made', async () => {
  await button('Single viewport').click()
  await plane(1, 'Sagittal')
  // Until the new plane is there, a picture of the old one covers the cell, and the letters at the edges belong to that.
  const covered = await page.evaluate(() => document.querySelector('[data-qa=still-picture]') && document.querySelector('[data-edge=left]')?.textContent)
  expect(covered ?? 'R').toBe('R')
  const copied = await nextCopy(page)
  await page.keyboard.press('Control+Shift+C')
  expect(planeInPicture(await greysOfPicture(await copied()))).toBe(MIDDLE.x)

  const target = path.join(folder, 'target')
  await plane(1, 'Coronal')
  await page.getByRole('button', { name: 'Export', exact: true }).click()
  const dialog = page.getByRole('dialog')
  await dialog.getByRole('combobox', { name: 'Export type' }).click()
  await page.getByRole('option', { name: 'All slices in this series (ZIP)' }).click()
  await dialog.getByRole('button', { name: 'Export', exact: true }).click()
  await page.getByText(/^Capturing slice/).waitFor()
  await crashGraphics(program)
  await program.answerDialog(path.join(target, 'planes.zip'))
  const archive = await eventually('the archive', async () => ((await readdir(target)).includes('planes.zip') ? readFile(path.join(target, 'planes.zip')) : undefined))
  const planes: (string | undefined)[] = []
  for await (const entry of (await fromBufferPromise(archive)).eachEntry()) {
    planes.push(planeInPicture(await greysOfPicture(await buffer(await (await fromBufferPromise(archive)).openReadStreamPromise(entry)))))
  }
  const wanted = Array.from({ length: EDGE_MM / GAP_MM }, (_, index) => `y ${index * GAP_MM}`)
  expect(planes).toHaveLength(wanted.length)
  // Where the body's blocks meet, a plane shows a little of both.
  const isClear = (_: unknown, index: number) => (index * GAP_MM) % BLOCK_MM !== 0
  expect(planes.filter(isClear)).toEqual(wanted.filter(isClear))
  await shows(1, MIDDLE.y)
  // No plane is missing, but each lacks what the damaged slices held.
  await page.getByRole('alertdialog').getByText('each saved picture has gaps').waitFor()
  await page.keyboard.press('Escape')
})

it('opens the three planes where the user was, and saves them also when the graphics have just been lost', async () => {
  await scrollTo(1, 7)
  await shows(1, 'z 12')
  const mpr = await openWindow(page.getByRole('button', { name: /^Open MPR/ }))
  const views = mpr.locator('#mpr-grid .viewport-element canvas')
  await eventually('the three planes', async () => (await views.count()) === 3)
  await eventually('their places', async () => {
    const planes = await Promise.all([0, 1, 2].map(async (at) => planeInPicture(await views.nth(at).evaluate(greysOf))))
    return planes.includes('z 12')
  })
  const picture = path.join(folder, 'target/planes.png')
  await program.answerDialog(picture)
  await crashGraphics(program)
  await mpr.getByRole('button', { name: 'Export', exact: true }).click()
  await mpr.getByRole('menuitem', { name: 'Save MPR snapshot' }).click()
  const greys = await greysOfPicture(await eventually('the picture', () => readFile(picture).catch(() => undefined)))
  // A third of the picture is background. The planes have few pixels as dark.
  expect(greys.filter((grey) => grey > 60).length).toBeGreaterThan(greys.length / 4)
  await mpr.close()
})
