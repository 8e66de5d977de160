/** Several series of one patient side by side: scrolling and pointing in one cell is followed in the others. */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import type { ElementHandle, Locator, Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import type { Attributes } from './dicom/attributes.ts'
import { makeSeries } from './dicom/make-series.ts'
import { writeDicomFiles } from './dicom/write-files.ts'
import { fillCells, pressThere, tapKey } from './open-series.ts'
import { startProgram, type RunningProgram } from './start-program.ts'

/** Columns and rows of all images. Their pixels measure 4 mm. */
const SIDE = 32
/** How far back the tilted series leans, for each mm towards the head. */
const TILT = 0.4
const shape = { Rows: SIDE, Columns: SIDE, PixelSpacing: [4, 4], WindowCenter: 50, WindowWidth: 100 }

let folder: string
let program: RunningProgram
let page: Page

const cell = (number: number) => page.getByRole('region', { name: `Viewport ${number}` })
const button = (name: string) => page.getByRole('toolbar', { name: 'Viewport layout' }).getByRole('button', { name })
const slice = (number: number, index: number) => cell(number).getByText(`Slice ${index} /`).waitFor()
/** How many mm below the middle of the image the reference line runs in this cell. */
const lineBelow = (number: number) =>
  cell(number).locator('[data-qa=reference-line] path').evaluate((line) => {
    const { clientWidth, clientHeight } = line.parentElement as Element
    const [, from, to] = /^M[^,]+,([^L]+)L[^,]+,(.+)$/.exec(line.getAttribute('d')!)?.map(Number) ?? []
    return from === undefined || from !== to ? undefined : ((from - clientHeight / 2) / Math.min(clientWidth, clientHeight)) * 128
  })
const cross = (number: number) => cell(number).locator('[data-qa=patient-cursor] path')
/** Where the cross stands in a cell, in px from its upper left corner. */
const crossIn = (number: number) =>
  cross(number).evaluate((path) => {
    const { clientWidth: width, clientHeight: height } = path.parentElement as Element
    const [, x = NaN, y = NaN] = /M([\d.]+) ([\d.]+)a/.exec(path.getAttribute('d')!)?.map(Number) ?? []
    return { x: x + 4, y, width, height }
  })
/** How far back and how high in the patient the cross of the sagittal series stands, in mm. */
async function crossFromSide(): Promise<{ readonly back: number; readonly up: number }> {
  const { x, y, width, height } = await crossIn(3)
  const pxPerMm = Math.min(width, height) / 128
  return { back: (x - width / 2) / pxPerMm + 62, up: 38 - (y - height / 2) / pxPerMm }
}

/** Shows another series in a cell. */
async function choose(number: number, series: string): Promise<void> {
  await cell(number).click({ position: { x: 5, y: 5 } })
  // Each phase of a series has an entry.
  await page.getByText(series).first().click()
  await cell(number).getByText(`· ${series.slice(3)} ·`).waitFor()
  await slice(number, 1)
}

/** The list draws its last series only once the one above it is shown. */
async function chooseLast(number: number): Promise<void> {
  await choose(number, '#11 From aside')
  await choose(number, '#12 First')
}

/** What the button says. */
const hint = () => button('Linked scroll').getAttribute('data-tooltip')

/** Scrolls faster than any user can, and just after he has pressed this button. */
const scroll = async (number: number, slices: number, pressed?: Locator) =>
  cell(number).locator('.ov-stack-viewport canvas').evaluate((canvas, [slices, button]) => {
    button?.click()
    const step = { deltaY: Math.sign(slices) * 100, wheelDeltaY: Math.sign(slices) * -120, bubbles: true, cancelable: true }
    for (let slice = 0; slice < Math.abs(slices); slice++) canvas.dispatchEvent(new WheelEvent('wheel', step))
  }, [slices, (await pressed?.elementHandle()) as ElementHandle<HTMLElement> | undefined] as const)

const sagittal = (count: number): Attributes[] =>
  makeSeries({ slices: count }).map((image, at) => ({
    ...image, ImagePositionPatient: [at * 4, 0, 100], ImageOrientationPatient: [0, 1, 0, 0, 0, -1], SliceThickness: 4,
  }))

beforeAll(async () => {
  folder = await mkdtemp(path.join(tmpdir(), 'orvelle-linked-'))
  const series: Readonly<Record<string, readonly Attributes[]>> = {
    Thin: makeSeries({ slices: 101 }),
    Thick: makeSeries({ slices: 21, spacing: 5 }).map((image) => ({ ...image, FrameOfReferenceUID: undefined })),
    Side: sagittal(20),
    Elsewhere: sagittal(20).map((image) => ({ ...image, FrameOfReferenceUID: '9.9.9' })),
  }
  const tilted = makeSeries({ slices: 51, spacing: 2 }).map((image, at) => ({ ...image, ImagePositionPatient: [0, (at * 2 - 50) * TILT, at * 2] }))
  for (const [index, [name, images]] of [...Object.entries(series), ['Tilted', tilted] as const].entries()) {
    const common = { ...shape, SeriesNumber: index + 1, SeriesDescription: name }
    await writeDicomFiles(path.join(folder, name), images.map((image) => ({ ...image, ...common })))
  }
  const frames = Array.from({ length: 12 }, (_, at) => ({
    '00209113:SQ': [{ ImagePositionPatient: [0, 0, at * 10] }], '00209116:SQ': [{ ImageOrientationPatient: [1, 0, 0, 0, 1, 0] }],
  }))
  const volume = { ...shape, SeriesNumber: 6, SeriesDescription: 'Two files', FrameOfReferenceUID: series.Thin![0]!.FrameOfReferenceUID }
  await writeDicomFiles(path.join(folder, 'Halves'), [frames.slice(0, 6), frames.slice(6)].map((half, at) => (
    { ...volume, InstanceNumber: at + 1, NumberOfFrames: half.length, '52009229:SQ': [{ SliceThickness: 10 }], '52009230:SQ': half }
  )))
  const later = makeSeries({ slices: 21, spacing: 5 }, { ...shape, SeriesNumber: 7, SeriesDescription: 'Later', FrameOfReferenceUID: '9.9.8' })
  await writeDicomFiles(path.join(folder, 'Later'), later)
  const pet = makeSeries({ slices: 50, spacing: 5 }, { ...shape, SeriesNumber: 8, SeriesDescription: 'Later PET', FrameOfReferenceUID: '9.9.8' })
    .map((image, at) => ({ ...image, ImagePositionPatient: [0, 0, 10 + at * 5] }))
  await writeDicomFiles(path.join(folder, 'LaterPet'), pet)
  const beats = makeSeries({ slices: 21, spacing: 5, phases: 2 }, { ...shape, SeriesNumber: 9, SeriesDescription: 'Later beats', FrameOfReferenceUID: '9.9.8' })
  await writeDicomFiles(path.join(folder, 'LaterBeats'), beats)
  const film = makeSeries({ slices: 12, spacing: 0 }, { ...shape, SliceThickness: 5 }).map((image, at) => ({ ...image, TriggerTime: at * 40 }))
  await writeDicomFiles(path.join(folder, 'Film'), film.map((image) => ({ ...image, SeriesNumber: 10, SeriesDescription: 'Film' })))
  const aside = { SeriesNumber: 11, SeriesDescription: 'From aside', ImageOrientationPatient: [0, 1, 0, 0, 0, -1] }
  await writeDicomFiles(path.join(folder, 'Aside'), film.map((image) => ({ ...image, ...aside })))
  const first = { ...shape, PixelSpacing: [5, 5], SeriesNumber: 12, SeriesDescription: 'First', FrameOfReferenceUID: '9.9.7' }
  await writeDicomFiles(path.join(folder, 'First'), makeSeries({ slices: 41, spacing: 5 }, first))
  program = await startProgram({ path: folder })
  page = program.page
  await page.getByText('Patients: 1').waitFor()
  await button('Four-up grid').click()
  await fillCells(page, ['Thin', 'Thick', 'Side', 'Elsewhere'])
})

afterAll(async () => {
  await program?.close()
  await rm(folder, { recursive: true, force: true })
})

beforeEach(async () => {
  await button('Single viewport').click()
  await button('Four-up grid').click()
  for (const number of [1, 2, 3, 4]) await slice(number, 1)
  return async () => {
    for (const number of [1, 2, 3, 4]) {
      await cell(number).click({ position: { x: 5, y: 5 } })
      await cell(number).getByRole('slider', { name: 'Slice scroller' }).press('Home')
    }
  }
})

it('scrolls to the same place, however fast', async () => {
  await button('Linked scroll').click()
  await scroll(1, 100)
  await slice(1, 101)
  await slice(2, 21)
  await scroll(2, -3)
  await slice(2, 18)
  await slice(1, 86)
  // Each press of a key counts, also while the image of the press before is still being loaded.
  const bar = cell(1).getByRole('slider', { name: 'Slice scroller' })
  await bar.focus()
  await tapKey(page, 'ArrowUp', 10)
  await slice(1, 76)
  await slice(2, 16)
  await scroll(1, -70)
  await slice(1, 6)
  await slice(2, 2)
  // What is seen from another side stays.
  for (const side of [3, 4]) await slice(side, 1)
})

it('lets the other cells stay while a clip plays, and brings them to where it stops', async () => {
  await button('Linked scroll').click()
  await cell(1).click({ position: { x: 5, y: 5 } })
  await page.keyboard.press('Space')
  await cell(1).getByText(/Slice\s[2-9]\d\s\//).waitFor()
  expect(await cell(2).getByText('Slice 1 /').count()).toBe(1)
  await page.keyboard.press('Space')
  await cell(2).getByText(/Slice\s([5-9]|1\d|2\d)\s\//).waitFor()
})

it('shows where the active slice cuts the others, in the same space only', async () => {
  await button('Reference lines').click()
  await cell(1).click({ position: { x: 5, y: 5 } })
  const before = (await lineBelow(3))!
  await scroll(1, 30)
  await slice(1, 31)
  // The number of the slice changes at once, the line a moment later together with the picture.
  await expect.poll(async () => before - (await lineBelow(3))!).toBeCloseTo(30, 1)
  expect([await lineBelow(2), await lineBelow(4)]).toEqual([undefined, undefined])
  expect(await cell(1).locator('[data-qa=reference-line] path').count()).toBe(0)
  await slice(2, 1)
})

it('marks a point in all cells of its space and brings them there', async () => {
  await button('3D cursor').click()
  const { x, y, width, height } = (await cell(1).locator('.ov-stack-viewport').boundingBox())!
  const side = Math.min(width, height)
  /** The middle of a pixel, on the page. */
  const place = (column: number, row: number) =>
    [x + width / 2 + ((column + 0.5) / SIDE - 0.5) * side, y + height / 2 + ((row + 0.5) / SIDE - 0.5) * side] as const
  await page.mouse.move(...place(12, 20))
  await page.mouse.down()
  await slice(3, 13)
  await page.mouse.move(...place(7, 20), { steps: 3 })
  await page.mouse.up()
  await slice(3, 8)
  await slice(4, 1)
  await cross(3).waitFor()
  expect(await cross(4).getAttribute('d')).toBe('')
  expect(await crossFromSide()).toEqual({ back: expect.closeTo(80, 0), up: expect.closeTo(0, 0) })
  await scroll(1, 4)
  await slice(1, 5)
  await slice(2, 2)
  // A series that names no space may have any of its study.
  await cell(4).click({ position: { x: 5, y: 5 } })
  await cell(4).locator('.ov-stack-viewport').click({ position: { x: 100, y: 3 } })
  await slice(2, 21)
  await slice(1, 5)
  // What the cursor has led to a point goes on from there.
  await scroll(4, 2)
  await slice(3, 10)
})

it('begins in the middle of a rebuilt plane, and marks that point in its own space only', async () => {
  await cell(1).click({ position: { x: 5, y: 5 } })
  await pressThere(cell(1).getByRole('radio', { name: /^Sagittal/ }))
  await slice(1, 17)
  await button('3D cursor').click()
  await expect.poll(crossFromSide).toEqual({ back: expect.closeTo(62, 0), up: expect.closeTo(50, 0) })
  expect(await cross(4).getAttribute('d')).toBe('')
  await pressThere(cell(1).getByRole('radio', { name: /^Axial/ }))
  await slice(1, 51)
})

it('goes by the frames of a volume in few files', async () => {
  await choose(4, '#6 Two files')
  await button('Linked scroll').click()
  await scroll(1, 50)
  await slice(4, 6)
  await scroll(4, 3)
  await slice(1, 81)
})

it('brings the series of another examination to one level, also from where nobody has scrolled yet', async () => {
  await choose(3, '#7 Later')
  await choose(4, '#8 Later PET')
  await button('Linked scroll').click()
  await scroll(1, 30)
  await slice(1, 31)
  await slice(2, 7)
  await slice(3, 7)
  await slice(4, 5)
  await expect.poll(hint).toContain('until you match them')
  await choose(3, '#3 Side')
})

it('keeps the level of another examination that was found by hand, whichever series is scrolled', async () => {
  await choose(4, '#7 Later')
  // This series was looked through before the level was found in the two others.
  await scroll(2, 10)
  await slice(2, 11)
  await scroll(4, 10)
  await slice(4, 11)
  await scroll(1, 30)
  await slice(1, 31)
  await button('Linked scroll').click()
  await expect.poll(hint).toContain('matching slice')
  await scroll(2, 1)
  await slice(1, 56)
  await slice(4, 16)
})

it('takes the correction of one series, however far, beside others that were only looked through', async () => {
  await choose(3, '#7 Later')
  await choose(4, '#8 Later PET')
  for (const [number, steps] of [[2, 4], [4, 20], [3, 18], [1, 10]] as const) {
    await scroll(number, steps)
    await slice(number, steps + 1)
  }
  await button('Linked scroll').click()
  await scroll(1, 5)
  await slice(3, 20)
  await button('Linked scroll').click()
  await scroll(3, -16)
  await slice(3, 4)
  await button('Linked scroll').click()
  await scroll(1, 10)
  await slice(1, 26)
  await slice(3, 6)
  await slice(4, 4)
  await choose(3, '#3 Side')
})

it('keeps that level after another series of its examination was looked through alone', async () => {
  await choose(4, '#7 Later')
  await scroll(1, 30)
  await slice(1, 31)
  await scroll(4, 5)
  await slice(4, 6)
  await button('Linked scroll').click()
  await scroll(1, 5)
  await slice(4, 7)
  await button('Linked scroll').click()
  await scroll(2, 8)
  await slice(2, 16)
  await button('Linked scroll').click()
  await scroll(1, 5)
  await slice(1, 41)
  await slice(2, 9)
  await slice(4, 8)
})

it('keeps that level after the other examination has come to its end', async () => {
  await choose(4, '#7 Later')
  await scroll(1, 30)
  await slice(1, 31)
  await scroll(4, 15)
  await slice(4, 16)
  await button('Linked scroll').click()
  await scroll(1, 40)
  await slice(4, 21)
  await button('Linked scroll').click()
  await scroll(1, 5)
  await slice(1, 76)
  await button('Linked scroll').click()
  await scroll(1, -45)
  await slice(1, 31)
  await slice(4, 16)
})

it.each([
  { how: 'one that stays', steps: 0 },
  { how: 'one that goes elsewhere first', steps: 3 },
])('keeps that level past the end of one examination while a third one is put right beside $how', async ({ steps }) => {
  await choose(2, '#7 Later')
  await chooseLast(4)
  for (const [number, way] of [[1, 30], [2, 15], [4, 8]] as const) {
    await scroll(number, way)
    await slice(number, way + 1)
  }
  await button('Linked scroll').click()
  await scroll(4, 8)
  await slice(2, 21)
  await slice(1, 71)
  await button('Linked scroll').click()
  await scroll(1, 5 * steps)
  await slice(1, 71 + 5 * steps)
  await scroll(4, steps + 2)
  await slice(4, 19 + steps)
  await button('Linked scroll').click()
  await scroll(1, -40 - 5 * steps)
  await slice(4, 11)
  await slice(2, 16)
  // A linked series leaves its first slice at once.
  await button('Linked scroll').click()
  await choose(2, '#2 Thick')
})

it('keeps that level through a change of layout, after which only one of them was scrolled', async () => {
  await choose(4, '#7 Later')
  await scroll(1, 30)
  await slice(1, 31)
  await scroll(4, 5)
  await slice(4, 6)
  await button('Linked scroll').click()
  await scroll(1, 5)
  await slice(4, 7)
  await button('Single viewport').click()
  await button('Four-up grid').click()
  await scroll(1, 10)
  await slice(1, 46)
  await button('Linked scroll').click()
  await scroll(1, 5)
  await slice(1, 51)
  await slice(4, 10)
})

it('keeps that level through it on rebuilt planes, too', async () => {
  await choose(4, '#8 Later PET')
  for (const number of [1, 4]) {
    await cell(number).click({ position: { x: 5, y: 5 } })
    await pressThere(cell(number).getByRole('radio', { name: /^Sagittal/ }))
    await slice(number, 17)
  }
  await scroll(1, 3)
  await slice(1, 20)
  await scroll(4, 1)
  await slice(4, 18)
  await button('Linked scroll').click()
  await button('Three viewports side by side').click()
  await button('Four-up grid').click()
  await scroll(1, 4)
  await slice(1, 24)
  await button('Linked scroll').click()
  await scroll(1, 1)
  await slice(1, 25)
  await slice(4, 23)
  for (const number of [1, 4]) {
    await cell(number).click({ position: { x: 5, y: 5 } })
    await pressThere(cell(number).getByRole('radio', { name: /^Axial/ }))
  }
})

it('takes what is put right on rebuilt planes', async () => {
  await chooseLast(4)
  for (const number of [1, 4]) {
    await cell(number).click({ position: { x: 5, y: 5 } })
    await pressThere(cell(number).getByRole('radio', { name: /^Sagittal/ }))
    await slice(number, 17)
    await scroll(number, 1)
    await slice(number, 18)
  }
  await button('Linked scroll').click()
  await scroll(1, 1)
  await slice(4, 19)
  await button('Linked scroll').click()
  await scroll(1, -3)
  await slice(1, 16)
  await button('Linked scroll').click()
  await scroll(1, -5)
  await slice(1, 11)
  await slice(4, 15)
  for (const number of [1, 4]) {
    await cell(number).click({ position: { x: 5, y: 5 } })
    await pressThere(cell(number).getByRole('radio', { name: /^Axial/ }))
  }
})

it('shows the next series of an examination at its level', async () => {
  await choose(4, '#7 Later')
  // After this, one of them is enough to match both anew.
  await button('Linked scroll').click()
  await button('Linked scroll').click()
  await scroll(4, 10)
  await slice(4, 11)
  await button('Linked scroll').click()
  await scroll(1, 10)
  await slice(4, 13)
  await page.getByText('#8 Later PET').click()
  await cell(4).getByText('Slice 11 / 50').waitFor()
})

it('keeps that level while one of them is looked at in another plane', async () => {
  await choose(4, '#7 Later')
  await scroll(4, 10)
  await slice(4, 11)
  await cell(1).click({ position: { x: 5, y: 5 } })
  await scroll(1, 30)
  await slice(1, 31)
  await button('Linked scroll').click()
  await scroll(4, 2)
  await slice(1, 41)
  await pressThere(cell(1).getByRole('radio', { name: /^Sagittal/ }))
  await slice(1, 17)
  await scroll(4, 6)
  await slice(4, 19)
  await pressThere(cell(1).getByRole('radio', { name: /^Axial/ }))
  await slice(1, 71)
  await scroll(4, -2)
  await slice(1, 61)
})

it('keeps that level while lines or the cursor are shown', async () => {
  await choose(4, '#7 Later')
  await scroll(4, 10)
  await slice(4, 11)
  await scroll(1, 30)
  await slice(1, 31)
  await button('Linked scroll').click()
  await button('Reference lines').click()
  await scroll(1, 10)
  await slice(1, 41)
  await button('Reference lines').click()
  await scroll(1, 5)
  await slice(4, 14)
  await button('3D cursor').click()
  await slice(1, 46)
  await button('3D cursor').click()
  await scroll(1, 10)
  await slice(1, 56)
  await slice(4, 16)
})

it('keeps films in step that are seen from different sides', async () => {
  await choose(2, '#10 Film')
  await choose(4, '#11 From aside')
  await button('Linked scroll').click()
  await scroll(2, 8)
  await slice(2, 9)
  await slice(4, 9)
  await choose(2, '#2 Thick')
})

it('finds the way back to thin slices that were matched beside thick ones', async () => {
  await choose(4, '#7 Later')
  for (const [number, steps] of [[4, 10], [1, 42], [2, 8]] as const) {
    await scroll(number, steps)
    await slice(number, steps + 1)
  }
  await button('Linked scroll').click()
  await scroll(4, 1)
  await slice(2, 10)
  await slice(1, 48)
  await scroll(4, 5)
  await slice(1, 73)
  await scroll(4, -6)
  await slice(2, 9)
  await slice(1, 43)
})

it('marks where a point truly lies that is picked on a rebuilt plane of a series with a tilted gantry', async () => {
  await cell(4).click({ position: { x: 5, y: 5 } })
  await page.getByText('#5 Tilted').click()
  await pressThere(cell(4).getByRole('radio', { name: /^Sagittal/ }))
  await cell(4).getByText('gantry tilt').waitFor()
  await button('3D cursor').click()
  const { x, y, width, height } = (await cell(4).locator('.ov-stack-viewport').boundingBox())!
  const picked = [width / 2, height * 0.7] as const
  await page.mouse.click(x + picked[0], y + picked[1])
  await cross(3).waitFor()
  const { back, up } = await crossFromSide()
  expect(up).toBeLessThan(30)
  expect(back).toBeCloseTo(62 + (up - 50) * TILT, 0)
  expect(await crossIn(4)).toMatchObject({ x: expect.closeTo(picked[0], 0), y: expect.closeTo(picked[1], 0) })
})

it('keeps a level that was found by hand through the phases of a series', async () => {
  await choose(3, '#7 Later')
  await choose(4, '#9 Later beats')
  for (const [number, steps] of [[3, 2], [4, 10], [1, 30]] as const) {
    await scroll(number, steps)
    await slice(number, steps + 1)
  }
  await pressThere(cell(4).getByRole('button', { name: 'Next phase' }))
  await cell(4).getByText('Phase 2').first().waitFor()
  // Its image comes later than its name.
  await cell(4).locator('[data-qa=still-picture]').waitFor({ state: 'detached' })
  await button('Linked scroll').click()
  await scroll(1, 5)
  await slice(1, 36)
  await slice(4, 12)
  // The series ends before the other one, and still stands beside it in the next phase.
  await scroll(1, 60)
  await slice(4, 21)
  await pressThere(cell(4).getByRole('button', { name: 'Previous phase' }))
  await cell(4).getByText('Phase 1').first().waitFor()
  await slice(4, 21)
  await scroll(1, -20)
  await slice(1, 76)
  await slice(4, 20)
  // The next phase goes along while its images are still being loaded.
  await scroll(1, -20, cell(4).getByRole('button', { name: 'Next phase' }))
  await slice(1, 56)
  await slice(4, 16)
})

it('keeps such a level when series change places with hidden ones', async () => {
  const putBeside = async (series: string) => {
    await cell(2).click({ position: { x: 5, y: 5 } })
    await page.getByText(series).first().click()
  }
  await choose(1, '#2 Thick')
  await choose(3, '#8 Later PET')
  await choose(4, '#7 Later')
  for (const [number, steps] of [[3, 25], [4, 10], [1, 6]] as const) {
    await scroll(number, steps)
    await slice(number, steps + 1)
  }
  await cell(1).click({ position: { x: 5, y: 5 } })
  await button('Two viewports side by side').click()
  await putBeside('#7 Later')
  await slice(2, 11)
  await button('Four-up grid').click()
  await button('Linked scroll').click()
  await scroll(1, 2)
  await slice(2, 13)
  await button('Linked scroll').click()
  await scroll(3, 10)
  await slice(3, 21)
  await button('Two viewports side by side').click()
  await button('Linked scroll').click()
  await putBeside('#8 Later PET')
  await slice(2, 11)
  await button('Four-up grid').click()
})
