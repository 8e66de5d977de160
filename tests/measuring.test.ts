/** Measurements drawn with the mouse must agree with those computed from the file, whatever the look of the image. */
import type { CDPSession, Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import type { ToolId } from '../renderer/tools/index.ts'
import { makeDicom } from './dicom/make-dicom.ts'
import { startImagingPage } from './imaging-page/start-imaging-page.ts'
import { pauseIn } from './open-series.ts'

const [COLUMNS, ROWS] = [64, 40]
/** The distance from row to row, and that from column to column. */
const [ROW_MM, COLUMN_MM] = [0.8, 0.5]
const stored = (column: number, row: number) => 1000 + column * column + 7 * row
const hounsfield = (column: number, row: number) => stored(column, row) - 1024

/** The imaging toolkit takes presses that follow each other faster for a double click. */
const APART_MS = 600

let close: () => Promise<void>
let page: Page

beforeAll(async () => {
  const attributes = {
    Rows: ROWS, Columns: COLUMNS, PixelSpacing: [ROW_MM, COLUMN_MM], RescaleSlope: 1, RescaleIntercept: -1024,
    ImagePositionPatient: [-90, 40, 300], ImageOrientationPatient: [0, 1, 0, 0, 0, -1],
  }
  const images = {
    slice: makeDicom(attributes, { pixel: stored }),
    bare: makeDicom({ ...attributes, PixelSpacing: undefined, Modality: 'OT', InstanceNumber: 2 }, { pixel: () => 50 }),
    unruly: makeDicom({
      ...attributes, PixelSpacing: '0,8\\0,5', SpecificCharacterSet: 'UTF-8', InstanceNumber: 3,
      '00081140:SQ': [{ 'fffcfffc:OB': new Uint8Array(8) }], '00189073:FD': new Uint8Array(4),
      PhotometricInterpretation: Buffer.from('MONOCHROME2\0'), '00400555:LO': Buffer.from('Text\0\0'),
    }, { pixel: stored }),
    /** Nobody knows how large its pixels are, only that they are twice as high as they are wide. One of them is bright. */
    tall: makeDicom(
      { ...attributes, PixelSpacing: undefined, PixelAspectRatio: [2, 1], InstanceNumber: 4 },
      { pixel: (column, row) => (column === 20 && row === 12 ? 3024 : 1024 + column) },
    ),
  }
  ;({ page, close } = await startImagingPage(images, 900, 800))
  await page.setViewportSize({ width: 1200, height: 1300 })
  await page.evaluate(() => imaging.attachViewportTools('cell'))
})

afterAll(() => close?.())

const showSlice = (slice: number) =>
  page.evaluate(async (slice) => {
    const view = imaging.cellView('cell')!
    await view.showSlice(slice)
    view.present({ ...imaging.WHOLE_IMAGE, rotation: 0, mirrored: false })
    await view.draw()
    imaging.showParts()
  }, slice)

beforeEach(async () => {
  await showSlice(1)
  await page.evaluate(() => imaging.tools.clearDrawings('cell', Object.keys(imaging.tools.TOOLS) as never))
})

type Pixel = readonly [column: number, row: number]

const placeOf = (pixel: Pixel) =>
  page.evaluate((pixel) => {
    const { left, top } = document.querySelector('canvas')!.getBoundingClientRect()
    const [x, y] = imaging.cellView('cell')!.placeOfPixel(...pixel)!
    return [x + left, y + top] as const
  }, pixel)
const moveTo = async (pixel: Pixel) => page.mouse.move(...(await placeOf(pixel)), { steps: 2 })

/** One screen for all touches, since each knows only of its own. */
let screen: CDPSession | undefined
async function touch(type: 'touchStart' | 'touchMove' | 'touchCancel' | 'touchEnd', ...places: readonly (readonly [x: number, y: number])[]): Promise<void> {
  screen ??= await page.context().newCDPSession(page)
  await screen.send('Input.dispatchTouchEvent', { type, touchPoints: places.map(([x, y], id) => ({ x, y, id })) })
}

/** Moves a finger from the first pixel to the last. With one alone it taps. */
async function swipe(...pixels: readonly Pixel[]): Promise<void> {
  for (const [at, pixel] of pixels.entries()) await touch(at === 0 ? 'touchStart' : 'touchMove', await placeOf(pixel))
  await touch('touchEnd')
  await pauseIn(page, APART_MS)
}

const lines = () => page.locator('.svg-layer tspan').allTextContents()

/** Drags from the first to the second pixel, and clicks on each further one. Answers the lines of text beside the drawing. */
async function draw(tool: ToolId, from: Pixel, to: Pixel, ...more: readonly Pixel[]): Promise<readonly string[]> {
  await page.evaluate((tool) => imaging.tools.setPrimaryTool(tool, 'cell'), tool)
  await moveTo(from)
  await page.mouse.down()
  // Where the press lasts long, a movement makes it a drag, even one to the same place.
  if (to !== from) await moveTo(to)
  await page.mouse.up()
  for (const pixel of more) {
    await pauseIn(page, APART_MS)
    await moveTo(pixel)
    await page.mouse.down()
    await page.mouse.up()
  }
  await pauseIn(page, APART_MS)
  return lines()
}

const numbersIn = (text: string | undefined) => (text?.match(/-?\d+(\.\d+)?/g) ?? []).map(Number)

/** Computes the figures of the pixels whose centres lie in the region. */
function valuesWhere(isInside: (column: number, row: number) => boolean) {
  const values: number[] = []
  for (let row = 0; row < ROWS; row++) {
    for (let column = 0; column < COLUMNS; column++) if (isInside(column + 0.5, row + 0.5)) values.push(hounsfield(column, row))
  }
  const mean = values.reduce((sum, value) => sum + value) / values.length
  const deviation = Math.sqrt(values.reduce((sum, value) => sum + (value - mean) ** 2, 0) / values.length)
  return { mean, deviation, min: Math.min(...values), max: Math.max(...values) }
}

it.each([
  ['upright', {}],
  ['zoomed and moved', { zoom: 1.2, centre: [1, -1] }],
  ['rotated', { rotation: 90 }],
  ['mirrored', { mirrored: true }],
  ['rotated and mirrored', { rotation: 270, mirrored: true, zoom: 1.2 }],
] as const)('measures an image that is %s', async (_, presentation) => {
  await page.evaluate(async (presentation) => {
    const view = imaging.cellView('cell')!
    view.present({ ...imaging.WHOLE_IMAGE, rotation: 0, mirrored: false, ...presentation } as never)
    await view.draw()
  }, presentation)

  const half = Math.max(ROW_MM, COLUMN_MM) / 2
  const [length] = numbersIn((await draw('length', [12, 8], [42, 28]))[0])
  expect(Math.abs(length! - Math.hypot(30 * COLUMN_MM, 20 * ROW_MM))).toBeLessThan(half)
  const [, angleText] = await draw('angle', [20, 32], [44, 32], [54, 20])
  // The angle is 180 degrees less the slope of the second side. The slope counts in millimetres, because pixels are not square.
  expect(Math.abs(numbersIn(angleText)[0]! - (180 - (Math.atan2(12 * ROW_MM, 10 * COLUMN_MM) * 180) / Math.PI))).toBeLessThan(2)

  await page.evaluate(() => imaging.tools.clearDrawings('cell', ['length', 'angle']))
  const rectangle = await draw('rect', [14, 6], [34, 26])
  const inRectangle = valuesWhere((column, row) => column > 14 && column < 34 && row > 6 && row < 26)
  expect(rectangle).toEqual([
    `Mean: ${inRectangle.mean.toFixed(1)} HU`, expect.stringMatching(/^Area: 1[56]\d mm²$/), `SD: ${inRectangle.deviation.toFixed(1)} HU`,
    `Min/Max: ${inRectangle.min} / ${inRectangle.max} HU`,
  ])

  await page.evaluate(() => imaging.tools.clearDrawings('cell', ['rect']))
  // An ellipse is drawn from its middle outwards.
  const ellipse = await draw('ellipse', [32, 18], [42, 26])
  const inEllipse = valuesWhere((column, row) => ((column - 32) / 10) ** 2 + ((row - 18) / 8) ** 2 <= 1)
  expect(Math.abs(numbersIn(ellipse[0])[0]! - inEllipse.mean)).toBeLessThan(3)
  expect(Math.abs(numbersIn(ellipse[1])[0]! - Math.PI * 10 * COLUMN_MM * 8 * ROW_MM)).toBeLessThan(5)

  const probe = await draw('probe', [8.5, 30.5], [8.5, 30.5])
  expect(probe.at(-1)).toBe(`HU: ${hounsfield(8, 30)} (8, 30)`)
})

it('shows a file with padding of all kinds, half a number and a character set that no standard names, and takes its decimal commas for what they are', async () => {
  await showSlice(3)
  expect(Math.abs(numbersIn((await draw('length', [12, 8], [42, 8]))[0])[0]! - 30 * COLUMN_MM)).toBeLessThan(COLUMN_MM)
})

it.each(['length', 'bidirectional', 'angle', 'rect', 'ellipse'] as const)('leaves nothing of presses at one place: %s', async (tool) => {
  const place = [30, 20] as const
  await draw(tool, place, place, place, ...(tool === 'angle' ? [place] : []))
  await expect.poll(lines).toEqual([])
})

it('asks an arrow and a label for their words', async () => {
  const arrows = page.locator('.svg-layer line[marker-end]')
  const arrow = () => draw('arrow', [20, 10], [30, 20])
  await arrow()
  await page.getByRole('button', { name: 'Cancel' }).click()
  await expect.poll(() => arrows.count()).toBe(0)
  await arrow()
  await page.getByRole('button', { name: 'No text' }).click()
  expect([await arrows.count(), await lines()]).toEqual([1, []])

  const field = page.getByRole('textbox', { name: 'Arrow (optional text)' })
  const changeWords = async () => page.mouse.dblclick(...(await placeOf([25, 15])))
  await changeWords()
  await field.fill('  here ')
  await page.keyboard.press('Enter')
  await expect.poll(lines).toEqual(['here'])
  await page.evaluate(() => imaging.tools.undoDrawing())
  await expect.poll(lines).toEqual([])
  await page.evaluate(() => imaging.tools.redoDrawing())
  await expect.poll(lines).toEqual(['here'])
  await page.evaluate(() => imaging.tools.setPrimaryTool('scroll', 'cell'))
  await changeWords()
  expect(await field.inputValue()).toBe('here')
  await page.keyboard.press('Escape')
  expect(await lines()).toEqual(['here'])

  await draw('label', [40, 30], [40, 30])
  await page.getByRole('textbox', { name: 'Text label' }).fill('   ')
  await page.getByRole('button', { name: 'Add' }).click()
  expect(await lines()).toEqual(['here'])
})

it('asks for the words of a label before a second click could follow, so that the first letters are not lost', async () => {
  await page.evaluate(() => imaging.tools.setPrimaryTool('label', 'cell'))
  const asked = page.evaluate(() => new Promise((resolve) => {
    window.addEventListener('mouseup', () => setTimeout(() => resolve('late'), 300), { once: true, capture: true })
    window.addEventListener('vexa:labelTextRequested', () => resolve('at once'), { once: true })
  }))
  await page.mouse.click(...(await placeOf([40, 30])))
  expect(await asked).toBe('at once')
  await page.keyboard.press('Escape')
})

it('writes a label where it can be read, and moves it by its first letter', async () => {
  await draw('label', [60, 10], [60, 10])
  await page.keyboard.type('as far as the edge of the bone')
  await page.keyboard.press('Enter')
  const words = page.locator('.svg-layer text', { hasText: 'as far' })
  const { x, width } = (await words.boundingBox())!
  const { right } = await page.locator('canvas').evaluate((canvas) => canvas.getBoundingClientRect())
  expect(x + width).toBeLessThanOrEqual(right)
  await draw('label', [60, 10], [20, 10])
  expect([await page.getByRole('dialog').count(), (await words.boundingBox())!.x < x - 100]).toEqual([0, true])
  await page.evaluate(() => imaging.tools.undoDrawing())
  await expect.poll(async () => (await words.boundingBox())?.x).toBeCloseTo(x, 0)
})

it.each(['arrow', 'freehand'] as const)('begins at the end of a length and leaves that as it is: %s', async (tool) => {
  const [length] = await draw('length', [10, 10], [30, 10])
  expect(await draw(tool, [30, 10], [40, 30])).toContain(length)
  await page.keyboard.press('Escape')
})

it('goes on drawing after a cell was too narrow for any text, and beside what cannot be drawn', async () => {
  const failures = new Set<string>()
  page.on('pageerror', ({ message }) => failures.add(message))
  const drawnLines = () => page.locator('.svg-layer line[stroke]').count()
  await draw('length', [10, 20], [40, 20])
  await page.evaluate(async () => {
    const cell = document.querySelector<HTMLElement>('[data-viewport-uid]')!
    const { width } = cell.style
    for (const now of ['30px', width]) {
      cell.style.width = now
      imaging.resizeRenderingEngine()
      await imaging.cellView('cell')!.draw()
      imaging.redrawAnnotations()
      await new Promise(requestAnimationFrame)
    }
  })
  expect([...failures]).toEqual([])

  // On the second slice neither the drawing nor any text can be drawn. The length on the first must not stay there all the same.
  await showSlice(2)
  await draw('length', [10, 20], [40, 20])
  await showSlice(1)
  await expect.poll(drawnLines).toBe(1)
  const mend = await page.evaluateHandle(() => {
    const broken = imaging.allAnnotations().at(-1)!
    broken.data.handles!.points!.pop()
    const drawings = () => {
      throw new Error('no texts')
    }
    const end = imaging.placeTextsOf('cell', { drawings, isInPictures: false })
    return () => {
      end()
      imaging.removeAnnotations([broken])
    }
  })
  await showSlice(2)
  await expect.poll(drawnLines).toBe(0)
  await mend.evaluate((end) => end())
  expect(failures.size).toBe(2)
  await showSlice(1)
  expect((await draw('length', [10, 30], [40, 30])).length).toBe(2)
})

it('moves no drawing with the button that sets the window', async () => {
  await draw('length', [10, 10], [30, 10])
  const line = () => page.locator('.svg-layer line[stroke]').first().boundingBox()
  const before = await line()
  await moveTo([20, 10])
  await page.mouse.down({ button: 'right' })
  await moveTo([30, 30])
  await page.mouse.up({ button: 'right' })
  await pauseIn(page, APART_MS)
  expect(await line()).toEqual(before)
})

it('zooms as far as the hand goes, in one leap or in small steps', async () => {
  await page.evaluate(() => imaging.tools.setPrimaryTool('scroll', 'cell'))
  const drag = async (px: number, steps: number) => {
    const [x, y] = await page.locator('canvas').evaluate((canvas) => [canvas.getBoundingClientRect().left + 400, canvas.getBoundingClientRect().top + 400] as const)
    await page.mouse.move(x, y)
    await page.mouse.down({ button: 'right' })
    await page.mouse.move(x, y + px, { steps })
    await page.mouse.up({ button: 'right' })
    return page.evaluate(() => imaging.cellView('cell')!.presentation().zoom)
  }
  const zoomed = await drag(300, 1)
  expect([zoomed > 2, zoomed < 20]).toEqual([true, true])
  expect(await drag(-300, 10)).toBeCloseTo(1)
})

it('zooms with the wheel about the pointer, and with a touchpad no further than its steps add up to', async () => {
  await page.evaluate(() => imaging.tools.setPrimaryTool('zoom', 'cell'))
  const turn = (steps: number, notches: number) => page.locator('canvas').evaluate((canvas, [count, each]) => {
    const { left, top } = canvas.getBoundingClientRect()
    const place = { clientX: left + 200, clientY: top + 300 }
    const turned = { ...place, deltaY: -100 * each, wheelDeltaY: 120 * each, bubbles: true, cancelable: true }
    for (let step = 0; step < count; step++) canvas.dispatchEvent(new WheelEvent('wheel', turned))
    const view = imaging.cellView('cell')!
    return { zoom: view.presentation().zoom, pixel: view.pixelPlaceAt(place)!.map(Math.round) }
  }, [steps, notches] as const)
  const before = await turn(0, 0)
  const after = await turn(1, 4)
  expect([after.zoom > 1.1, after.pixel]).toEqual([true, before.pixel])
  expect((await turn(1, -4)).zoom).toBeCloseTo(1)
  expect((await turn(40, 0.1)).zoom).toBeCloseTo(after.zoom)
})

it('takes a tap of a finger for one press, and reads the value there', async () => {
  await page.evaluate(() => imaging.tools.setPrimaryTool('probe', 'cell'))
  await swipe([20.5, 20.5])
  await pauseIn(page, APART_MS)
  expect(await lines()).toEqual([`HU: ${hounsfield(20, 20)} (20, 20)`])
})

it('draws an angle by taps, and zooms with two fingers in between', async () => {
  await page.evaluate(() => imaging.tools.setPrimaryTool('angle', 'cell'))
  await swipe([10, 20])
  await swipe([30, 20])
  const [x, y] = await placeOf([30, 20])
  const apart = (px: number) => [[x - px, y + 50], [x + px, y + 50]] as const
  await touch('touchStart', apart(50)[0])
  await touch('touchStart', ...apart(50))
  for (const px of [55, 60, 120]) await touch('touchMove', ...apart(px))
  await touch('touchEnd')
  await pauseIn(page, APART_MS)
  expect(await page.evaluate(() => imaging.cellView('cell')!.presentation().zoom)).toBeCloseTo(120 / 50, 1)
  await swipe([30, 15])
  expect(await lines()).toEqual(['90.0 °'])
})

it('by finger begins a line beside an older one or on it, but none with a tap', async () => {
  await page.evaluate(() => imaging.tools.setPrimaryTool('length', 'cell'))
  // The third finger rolls a little as it taps.
  for (const way of [[[10, 20], [40, 20]], [[15, 21], [15, 30]], [[40, 10], [40.5, 10]], [[25, 20], [25, 30]], [[35, 20]]] as const) await swipe(...way)
  expect((await lines()).map((line) => Math.round(numbersIn(line)[0]!))).toEqual([15, 7, 8])
})

it('zooms with two fingers, of which the first came down on the end of a line, and leaves that as it was', async () => {
  const drawn = await draw('length', [10, 20], [40, 20])
  const [x, y] = await placeOf([10, 20])
  for (const [type, ...fingers] of [['touchStart', 0], ['touchMove', 6], ['touchStart', 6, 150], ['touchMove', 6, 160], ['touchMove', 0, 220], ['touchEnd']] as const) {
    await touch(type, ...fingers.map((aside) => [x + aside, y] as const))
  }
  await pauseIn(page, APART_MS)
  expect(await page.evaluate(() => imaging.cellView('cell')!.presentation().zoom)).toBeGreaterThan(1.2)
  expect([await lines(), await page.evaluate(() => imaging.tools.undoDrawing())]).toEqual([drawn, true])
  await expect.poll(lines).toEqual([])
})

it('drops an angle that was begun when another tool is chosen', async () => {
  await draw('angle', [20, 10], [30, 20])
  await draw('label', [40, 30], [40, 30])
  await page.getByRole('textbox', { name: 'Text label' }).fill('here')
  await page.keyboard.press('Enter')
  await expect.poll(lines).toEqual(['here'])
})

it('takes what has been typed when the user goes on in another cell, and does not ask again', async () => {
  await draw('arrow', [20, 10], [30, 20])
  await page.getByRole('textbox', { name: 'Arrow (optional text)' }).waitFor()
  await page.keyboard.type('here')
  await page.evaluate(() => imaging.showParts(false))
  await expect.poll(lines).toEqual(['here'])
  await page.evaluate(() => imaging.showParts())
  expect(await page.getByRole('dialog').count()).toBe(0)
})

it('counts in pixels until the user says how long one line is', async () => {
  await showSlice(2)
  expect(await draw('length', [10, 10], [30, 10])).toEqual([expect.stringMatching(/^(20\.0|19\.9) px$/)])
  await page.getByRole('button', { name: 'Calibrate…' }).click()
  // The line begins on the length that is there already.
  await draw('length', [10, 10], [50, 10])
  const trueLength = page.getByRole('textbox', { name: 'Real length (mm)' })
  for (const refused of ['', '1.000,5', '-3']) {
    await trueLength.fill(refused)
    await page.keyboard.press('Enter')
    await page.getByRole('alert').waitFor()
  }
  await trueLength.fill('12,500')
  await page.keyboard.press('Enter')
  await expect.poll(lines).toEqual([expect.stringMatching(/^6\.2\d mm †$/)])
  await page.getByRole('button', { name: 'Reset calibration' }).click()
  await expect.poll(lines).toEqual([expect.stringMatching(/ px$/)])
})

it('counts the pixels that are higher than wide, and sees angles as they are', async () => {
  await showSlice(4)
  const figure = async (...drawing: Parameters<typeof draw>) => numbersIn((await draw(...drawing)).join().replace(/^Mean.*Area/, ''))[0]!
  expect(Math.abs((await figure('length', [10, 5], [10, 35])) - 30)).toBeLessThan(1)
  await page.evaluate(() => imaging.tools.clearDrawings('cell', ['length']))
  expect(Math.abs((await figure('angle', [40, 10], [20, 10], [40, 20])) - 45)).toBeLessThan(2)
  await page.evaluate(() => imaging.tools.clearDrawings('cell', ['angle']))
  expect(Math.abs((await figure('rect', [10, 10], [30, 30])) - 400)).toBeLessThan(20)
})

it('a window from a region spans all that lies in it, however bright', async () => {
  await showSlice(4)
  // The rectangle begins on this line.
  await draw('length', [10, 6], [40, 6])
  await draw('windowLevelRegion', [14, 6], [34, 26])
  expect(await page.evaluate(() => imaging.cellView('cell')!.presentation().range)).toEqual({ lower: 14, upper: 2000 })
})

it('gives a drawing a colour of its own, which undo and redo keep', async () => {
  const colour = () => page.locator('.svg-layer line[stroke]').first().getAttribute('stroke')
  await draw('length', [10, 10], [30, 10])
  await page.getByText('Applies to the selected drawing').waitFor()
  await page.getByRole('button', { name: 'Measure: Red' }).click()
  await page.getByRole('button', { name: 'Style all drawings instead' }).click()
  const red = 'rgb(255, 107, 94)'
  await expect.poll(colour).toBe(red)
  await page.getByRole('button', { name: 'Measure: White' }).click()
  await draw('length', [10, 20], [30, 20])
  // This takes back the second length, the white for all drawings and the red.
  await page.evaluate(() => [1, 2, 3].forEach(imaging.tools.undoDrawing))
  await expect.poll(colour).toBe('rgb(91, 227, 138)')
  await page.evaluate(() => imaging.tools.undoDrawing())
  await expect.poll(lines).toEqual([])
  await page.evaluate(() => [imaging.tools.redoDrawing(), imaging.tools.redoDrawing()])
  await expect.poll(colour).toBe(red)
})

it('shows how the values of a region are spread', async () => {
  await draw('rect', [10, 10], [30, 30])
  await page.getByText(/^Min \d+ HU, max \d+ HU, mean \d+ HU, 64 bins, 400 voxels$/).waitFor()
  await draw('length', [40, 10], [50, 10])
  await page.getByText('Region histogram').waitFor({ state: 'detached' })
  await showSlice(2)
  await draw('rect', [10, 10], [30, 30])
  await page.getByText('Min -974.0, max -974.0, mean -974.0, 1 bin, 400 voxels').waitFor()
})

it('leaves nothing of a touch that the system takes back, such as a palm beside a pen', async () => {
  const drawn = await draw('length', [10, 20], [40, 20])
  // On an end of the line, and beside it.
  for (const palm of [[10, 20], [30, 40]] as const) {
    await touch('touchStart', await placeOf(palm))
    await touch('touchMove', await placeOf([palm[0] + 5, palm[1] + 3]))
    await touch('touchCancel')
    await pauseIn(page, APART_MS)
    expect(await lines()).toEqual(drawn)
  }
  await swipe([10, 35], [25, 35])
  expect((await lines()).map((line) => Math.round(numbersIn(line)[0]!))).toEqual([15, 8])
})

it('draws one side of an angle by mouse right after a tap, and the other by finger', async () => {
  await page.evaluate(() => imaging.tools.setPrimaryTool('length', 'cell'))
  await touch('touchStart', await placeOf([50, 40]))
  await touch('touchEnd')
  await page.evaluate(() => imaging.tools.setPrimaryTool('cobb', 'cell'))
  await moveTo([10, 20])
  await page.mouse.down()
  await moveTo([20, 20])
  // Meanwhile the toolkit tells of the tap.
  await pauseIn(page, APART_MS)
  await moveTo([40, 20])
  await page.mouse.up()
  await swipe([10, 25], [10, 40])
  expect(await lines()).toEqual(['90.0 °'])
})
