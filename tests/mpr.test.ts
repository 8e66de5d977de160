/** MPR shows a series true to size, however its planes are turned, and keeps what the user has set. */
import { readFile } from 'node:fs/promises'
import path from 'node:path'
import type { Locator, Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, expect, it } from 'vitest'
import { makePhantom } from './dicom/make-phantom.ts'
import { nextCopy } from './next-copy.ts'
import { chooseSeries, openWindow } from './open-series.ts'
import { canvasWith } from './saved-picture.ts'
import { clickLast, countRecoveries, crashGraphics, eventually, startProgram, type RunningProgram } from './start-program.ts'
import { whiteSpots, type Spot } from './white-spots.ts'

/** The volume is a cube of 80 mm. Its pixels are twice as high as wide, and its slices 2 mm apart. */
const SLICES = 40
const SLICE_MM = 2
const SHAPE = { Rows: 40, Columns: 80, PixelSpacing: [2, 1], WindowCenter: 100, WindowWidth: 200 } as const
const BALL_MM = 16
/** In mm from the patient's right, from the front and from the feet. Two of the balls lie on the left. */
const BALLS = [[20, 40, 26], [60, 40, 26], [60, 40, 56]] as const
const ROD_MM = 16
/** The middles of two balls that lie 45 mm apart. */
const STEEP = [[40, 40, 20], [40, 60, 60]] as const

type Plane = 'axial' | 'sagittal' | 'coronal'
type Place = readonly [x: number, y: number]

let program: RunningProgram
let main: Page
let mpr: Page

const imagesOf = (name: string, number: number, slices: number, valueAt: (x: number, y: number, z: number) => number, tiltDeg = 0) =>
  makePhantom({ name, number, slices, sliceMm: SLICE_MM, tiltDeg, image: SHAPE }, valueAt)

/** The value at a point. The balls are brightest in their middle. */
function ballsAt(...point: [number, number, number]): number {
  const away = Math.min(...BALLS.map((ball) => Math.hypot(...ball.map((place, axis) => place - point[axis]!))))
  return away < BALL_MM / 2 ? 300 - away * 5 : 80
}

beforeAll(async () => {
  const rod = (x: number, y: number) => (Math.hypot(x - 40, y - 50) < ROD_MM / 2 ? 200 : 0)
  program = await startProgram({ files: Object.fromEntries([
    ...imagesOf('Balls', 1, SLICES, ballsAt),
    ...imagesOf('Short', 2, 31, () => 80),
    ...imagesOf('Rod', 3, SLICES, rod, 15),
    ...imagesOf('Steep', 4, SLICES, (...point) => (STEEP.some((ball) => Math.hypot(...ball.map((place, axis) => place - point[axis]!)) < 4) ? 200 : 0), 35),
    ...imagesOf('Ramp', 7, SLICES, (x, y, z) => x + y + z),
    ...makePhantom({ name: 'Thread', number: 6, slices: 32, sliceMm: 5, image: { ...SHAPE, PixelSpacing: [1, 0.5] } }, (x) => (x === 24 ? 200 : 0)),
    // The image in the middle lacks its pixels, and no image states a window.
    ...makePhantom({ name: 'Damaged', number: 5, slices: SLICES, image: { Rows: 40, Columns: 80, PixelSpacing: [2, 1] } }, (x) => x).map(
      ([name, file], index) => [name, index === SLICES / 2 ? file.subarray(0, -SHAPE.Rows * SHAPE.Columns * 2) : file] as const,
    ),
  ]) })
  main = program.page
  await main.getByRole('slider', { name: 'Slice scroller' }).waitFor()
})

afterAll(() => program?.close())

const openButton = () => main.getByRole('button', { name: /^Open MPR/ })
async function open(name: string): Promise<void> {
  await chooseSeries(main, name)
  mpr = await openWindow(openButton())
  await mpr.getByRole('toolbar').waitFor()
  await mpr.getByText('Building volume').waitFor({ state: 'detached' })
}
async function exit(window: Page): Promise<void> {
  await clickLast(window.getByRole('button', { name: 'Exit MPR' }))
  await eventually('the end of the window', () => window.isClosed())
}

afterEach(async () => {
  if (mpr && !mpr.isClosed()) await exit(mpr)
})

const spots = (plane: Plane) => whiteSpots(mpr.locator(`[data-plane=${plane}] canvas`).first())

const balls = (plane: Plane, count: number) =>
  eventually(`${count} balls in the ${plane} plane`, async () => {
    const found = await spots(plane)
    return found.length === count && found
  })

async function placeOf(plane: Plane, { x, y }: Pick<Spot, 'x' | 'y'>): Promise<Place> {
  const view = (await mpr.locator(`[data-plane=${plane}] canvas`).boundingBox())!
  return [view.x + x, view.y + y]
}

async function drag(from: Place, to: Place): Promise<void> {
  await mpr.mouse.move(...from)
  await mpr.mouse.down()
  await mpr.mouse.move((from[0] + to[0]) / 2, (from[1] + to[1]) / 2, { steps: 4 })
  await mpr.mouse.move(...to, { steps: 4 })
  await mpr.mouse.up()
}

const button = (name: string | RegExp) => mpr.getByRole('button', { name })

/** Measures the distance with the tool of the program. */
async function lengthBetween(plane: Plane, from: Spot, to: Spot): Promise<number> {
  await button(/^Length$/).click()
  await drag(await placeOf(plane, from), await placeOf(plane, to))
  const text = mpr.locator(`[data-plane=${plane}] .svg-layer text`).filter({ hasText: 'mm' }).last()
  await text.waitFor()
  const length = Number.parseFloat((await text.textContent())!)
  await mpr.keyboard.press('Control+Z')
  await text.waitFor({ state: 'detached' })
  await button(/^Length$/).click()
  return length
}

const near = (mm: number) => expect.closeTo(mm, -0.3)
const sides = (plane: Plane) => mpr.locator(`[data-plane=${plane}] [data-edge]`).allTextContents()

it('shows distances as they are in every plane, also in one that was turned', async () => {
  await open('Balls')
  expect([await sides('axial'), await sides('coronal'), await sides('sagittal')]).toEqual([
    ['R', 'L', 'A', 'P'], ['R', 'L', 'S', 'I'], ['A', 'P', 'S', 'I'],
  ])
  // Enter enlarges the plane that has the keyboard.
  await mpr.keyboard.press('Tab')
  expect(await mpr.locator('[data-plane][aria-current]').getAttribute('data-plane')).toBe('sagittal')
  // The patient's left is on the right of the picture, where two balls must be.
  const [right, upper, lower] = await balls('coronal', 3) as [Spot, Spot, Spot]
  expect(upper.x).toBeCloseTo(lower.x, -0.5)
  expect(await lengthBetween('coronal', right, lower)).toEqual(near(40))

  await mpr.mouse.click(...await placeOf('coronal', lower))
  const [a, b] = await balls('axial', 2) as [Spot, Spot]
  expect(await lengthBetween('axial', a, b)).toEqual(near(40))
  const [c, d] = await balls('sagittal', 2) as [Spot, Spot]
  expect(await lengthBetween('sagittal', c, d)).toEqual(near(30))

  // The axial plane is turned about the first ball until it also meets the one that is farthest away.
  await mpr.mouse.click(...await placeOf('coronal', right))
  const view = (await mpr.locator('[data-plane=coronal] canvas').boundingBox())!
  const reach = Math.min(view.width, view.height) * 0.32
  const [x, y] = await placeOf('coronal', right)
  const distance = Math.hypot(upper.x - right.x, upper.y - right.y)
  await drag([x + reach, y], [x + ((upper.x - right.x) / distance) * reach, y + ((upper.y - right.y) / distance) * reach])
  const [e, f] = await balls('axial', 2) as [Spot, Spot]
  expect(await lengthBetween('axial', e, f)).toEqual(near(50))
})

it('goes to the ball that a click in a thick slice points at', async () => {
  await open('Balls')
  const [first] = await balls('coronal', 3) as [Spot, Spot, Spot]
  // The planes cross beside the ball, so that the axial one cuts only its edge.
  await mpr.mouse.click(...await placeOf('coronal', { x: first.x + first.width, y: first.y - first.height / 3 }))
  const shownPlanes = () => mpr.locator('[data-plane]').filter({ visible: true }).count()
  for (const planes of [1, 3]) {
    await button('Thick slice').press('Enter')
    expect(await shownPlanes()).toBe(planes)
  }
  await button('Thick slice').press('Space')
  await mpr.getByLabel('Thick slice on').check()
  const thickness = mpr.getByRole('slider', { name: 'Slab thickness' })
  await thickness.fill('20')
  // Here these keys enlarge no plane.
  for (const key of ['Enter', 'F4']) {
    await thickness.press(key)
    expect(await shownPlanes()).toBe(3)
  }
  await mpr.getByRole('radio', { name: 'Brightest (MIP)' }).click()
  await mpr.keyboard.press('Escape')
  const [seen] = await balls('axial', 2) as [Spot, Spot]
  await mpr.mouse.click(...await placeOf('axial', seen))

  await button('Thick slice').click()
  await mpr.getByLabel('Thick slice on').uncheck()
  // This click only closes the menu.
  const { x, y } = (await mpr.locator('[data-plane=axial] canvas').boundingBox())!
  await mpr.mouse.click(x + 30, y + 60)
  await mpr.getByLabel('Thick slice on').waitFor({ state: 'detached' })
  await eventually('the middle of the ball in every plane', async () => {
    const [inAxial] = await spots('axial')
    const [inCoronal] = await spots('coronal')
    const [inSagittal] = await spots('sagittal')
    // The cube is equally high in both planes, so their scales can be compared by its width.
    return inAxial && inCoronal && inSagittal && Math.abs(inAxial.width - inCoronal.width) < 4 && inSagittal.width > inAxial.width
  })
})

it('shows the mean of a thick slice as bright as the tissue in it', async () => {
  await open('Balls')
  const grey = () =>
    mpr.locator('[data-plane=axial] canvas').first().evaluate((canvas: HTMLCanvasElement) =>
      canvas.getContext('2d')!.getImageData(canvas.width / 2 + 9, canvas.height / 2 + 9, 1, 1).data[0]!)
  const thin = await eventually('the tissue', grey)
  await button('Thick slice').click()
  await mpr.getByLabel('Thick slice on').check()
  for (const mm of ['2', '5']) {
    await mpr.getByRole('slider', { name: 'Slab thickness' }).fill(mm)
    await mpr.waitForTimeout(100)
    expect(Math.abs((await grey()) - thin)).toBeLessThan(3)
  }
})

it('misses nothing thin in a thick slice', async () => {
  await open('Thread')
  await button('Thick slice').click()
  await mpr.getByLabel('Thick slice on').check()
  await mpr.getByRole('slider', { name: 'Slab thickness' }).fill('20')
  await mpr.getByRole('radio', { name: 'Brightest (MIP)' }).click()
  await eventually('a bright plane', () =>
    mpr.locator('[data-plane=sagittal] canvas').first().evaluate((canvas: HTMLCanvasElement) => {
      const { data } = canvas.getContext('2d')!.getImageData(canvas.width / 2 + 9, canvas.height / 2 + 9, 50, 50)
      return data.every((value) => value > 120)
    }))
})

it('measures in a thick slice what it shows, and no longer once it is thin', async () => {
  await open('Thread')
  await button('Rectangle, ellipse, and arrow tools').click()
  await mpr.getByRole('button', { name: 'Rectangle ROI', exact: true }).click()
  const { x, y, width, height } = (await mpr.locator('[data-plane=sagittal] canvas').boundingBox())!
  await drag([x + width / 2 + 20, y + height / 2 + 20], [x + width / 2 + 70, y + height / 2 + 70])
  const figures = () => mpr.locator('[data-plane=sagittal] .svg-layer tspan').allTextContents()
  const tells = (mean: string, range: string) =>
    expect.poll(figures).toEqual([`Mean: ${mean} HU`, expect.stringMatching(/^Area/), 'SD: 0.0 HU', `Min/Max: ${range} HU`])
  await tells('0.0', '0 / 0')
  await button('Thick slice').click()
  await mpr.getByLabel('Thick slice on').check()
  await mpr.getByRole('slider', { name: 'Slab thickness' }).fill('20')
  // The thread is half a millimetre thick and has 200 HU.
  await tells('5.0', '5 / 5')
  await mpr.getByRole('radio', { name: 'Brightest (MIP)' }).click()
  await tells('200.0', '200 / 200')
  await mpr.getByRole('radio', { name: 'Darkest (MinIP)' }).click()
  await tells('0.0', '0 / 0')
  await mpr.getByRole('radio', { name: 'Brightest (MIP)' }).click()
  await mpr.getByLabel('Thick slice on').uncheck()
  await tells('0.0', '0 / 0')
})

it('changes a rectangle along its own sides after its plane was rolled', async () => {
  await open('Balls')
  const choose = async () => {
    await button('Rectangle, ellipse, and arrow tools').click()
    await mpr.getByRole('button', { name: 'Rectangle ROI', exact: true }).click()
  }
  const { x, y, width, height } = (await mpr.locator('[data-plane=axial] canvas').boundingBox())!
  const at = (right: number, down: number): Place => [x + width * right, y + height * down]
  await choose()
  await drag(at(0.4, 0.4), at(0.55, 0.5))
  const rectangle = mpr.locator('[data-plane=axial] .svg-layer rect[data-id]')
  const lies = () => rectangle.evaluate((shape: SVGRectElement) => {
    const corner = shape.getPointAtLength(0).matrixTransform(shape.getScreenCTM()!)
    return { corner: [corner.x, corner.y] as const, degrees: Number(/rotate\((\S+)/.exec(shape.getAttribute('transform') ?? '')?.[1]) }
  })
  await button(/^Roll plane/).click()
  await drag(at(0.9, 0.8), at(0.75, 0.95))
  const { corner, degrees } = await eventually('a turned rectangle', async () => {
    const now = await lies()
    return Math.abs(now.degrees % 90) > 5 ? now : undefined
  })
  await choose()
  await mpr.waitForTimeout(500)
  await drag(corner, [corner[0] - 20, corner[1] - 5])
  await eventually('a larger one', async () => Math.hypot((await lies()).corner[0] - corner[0] + 20, (await lies()).corner[1] - corner[1] + 5) < 2)
  expect((await lies()).degrees).toBeCloseTo(degrees, 0)
})

it('keeps something to see in every plane, however far the crosshairs are dragged', async () => {
  await open('Balls')
  const [first] = await balls('coronal', 3) as [Spot, Spot, Spot]
  const { x, y, height } = (await mpr.locator('[data-plane=sagittal] canvas').boundingBox())!
  await mpr.mouse.move(x + 40, y + height / 2)
  await mpr.mouse.down()
  await mpr.mouse.move(x - 300, y + height / 2, { steps: 10 })
  await mpr.mouse.up()
  // The coronal plane moves back from the front of the cube to the balls, which shows that no view has moved by itself.
  const sagittal = (await mpr.locator('[data-plane=sagittal] canvas').boundingBox())!
  await mpr.mouse.click(sagittal.x + sagittal.width / 2, sagittal.y + sagittal.height / 2)
  const [again] = await balls('coronal', 3) as [Spot, Spot, Spot]
  expect(Math.hypot(again.x - first.x, again.y - first.y)).toBeLessThan(1)

  // The planes follow a finger, too: by a tap to the front of the cube, and by a drag back to the balls.
  const screen = await mpr.context().newCDPSession(mpr)
  const [centre, front] = [sagittal.x + sagittal.width / 2, sagittal.x + sagittal.width / 2 - Math.min(sagittal.width, sagittal.height) * 0.45]
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...places: readonly number[]) =>
    screen.send('Input.dispatchTouchEvent', { type, touchPoints: places.map((at) => ({ x: at, y: sagittal.y + sagittal.height / 2 })) })
  await touch('touchStart', front)
  await touch('touchEnd')
  await balls('coronal', 0)
  await touch('touchStart', front)
  for (const share of [0.5, 1]) await touch('touchMove', front + (centre - front) * share)
  await touch('touchEnd')
  await balls('coronal', 3)
})

/** Whether the picture gets brighter as the wheel turns towards the user. */
async function brightens(view: Locator): Promise<boolean> {
  const brightness = () => view.locator('canvas').first().evaluate((canvas: HTMLCanvasElement) => {
    const place = [canvas.width / 2 + 20, canvas.height / 2 + 20] as const
    return canvas.getContext('2d')!.getImageData(...place, 1, 1).data[0]!
  })
  await view.hover()
  const before = await eventually('a picture', brightness)
  return (await eventually('another slice', async () => {
    await view.page().mouse.wheel(0, 100)
    const now = await brightness()
    return Math.abs(now - before) > 4 ? { isBrighter: now > before } : undefined
  })).isBrighter
}

it('scrolls as the main window does: as the images lead, and from the right and the front in the other planes', async () => {
  await chooseSeries(main, 'Ramp')
  const cell = main.locator('.ov-stack-viewport').first()
  const inMain = [await brightens(cell)]
  for (const plane of ['Sagittal', 'Coronal']) {
    await main.getByRole('radio', { name: new RegExp(`^${plane}`) }).click()
    await main.locator('[role=radio][aria-checked=true]', { has: main.locator('svg') }).and(main.getByLabel(plane)).waitFor()
    inMain.push(await brightens(cell))
  }
  await main.getByRole('radio', { name: /^Axial/ }).click()
  await open('Ramp')
  const inMpr = []
  for (const plane of ['axial', 'sagittal', 'coronal']) inMpr.push(await brightens(mpr.locator(`[data-plane=${plane}] [data-view]`)))
  expect([inMain, inMpr]).toEqual([[true, true, true], [true, true, true]])
})

it('is as sharp as the screen that the window is moved to', async () => {
  await open('Balls')
  const screen = await mpr.context().newCDPSession(mpr)
  const [width, height] = await mpr.evaluate(() => [innerWidth, innerHeight] as const)
  await screen.send('Emulation.setDeviceMetricsOverride', { width, height, deviceScaleFactor: 2, mobile: false })
  await eventually('two pixels for each one of the page', () =>
    mpr.evaluate(() => [...document.querySelectorAll<HTMLCanvasElement>('[data-plane] canvas')].every((canvas) => canvas.width === canvas.clientWidth * 2)))
})

/** How far the rod leans in the view from the side, by its width and height. */
const lean = async () => {
  const [rod] = await spots('sagittal')
  return rod ? rod.width / rod.height - ROD_MM / (SLICES * SLICE_MM) : NaN
}
const leansBy = (slope: number) => eventually(`a rod that leans by ${slope}`, async () => Math.abs((await lean()) - slope) < 0.05)

it('sets a tilted series upright when asked for it, and does so again the next time', async () => {
  await open('Rod')
  await mpr.getByText('a gantry tilt of about 15°').waitFor()
  await leansBy(Math.tan(Math.PI / 12))
  await button(/^Length$/).click()
  // Beside the line, where its figure would stand, is a letter.
  const letter = (await mpr.locator('[data-plane=sagittal] [data-edge=top]').boundingBox())!
  await drag([letter.x - 40, letter.y + 5], [letter.x - 8, letter.y + 12])
  const length = mpr.locator('[data-plane=sagittal] .svg-layer text')
  // It is drawn anew with each picture.
  const figure = await eventually('its figure', () => length.boundingBox().then((box) => box ?? undefined))
  expect(figure.x + figure.width <= letter.x || figure.y >= letter.y + letter.height).toBe(true)

  // The planes opened in the middle, where a reset brings them back.
  await button(/^Reset view/).click()
  expect(await length.count()).toBe(1)

  const asks = (isAsked: boolean) => mpr.evaluate((mark) => localStorage.setItem('orvelle.leaving.drawingsUnasked', mark), isAsked ? '' : '1')
  await asks(true)
  await button('Correct tilt').click()
  await mpr.getByRole('alertdialog').getByText('1 length').waitFor()
  await button('Keep the drawings').click()
  await button('Correct tilt').waitFor()
  expect(await length.count()).toBe(1)
  await asks(false)
  // Whatever was drawn on the old planes meanwhile would go with them, and nobody would be asked.
  await mpr.evaluate(() => {
    // It may be over before Playwright looks again.
    const watch = new MutationObserver(() => {
      if (document.querySelector('[inert] [data-plane]')) document.body.dataset.heldStill = ''
    })
    watch.observe(document.querySelector('main')!, { attributes: true, subtree: true })
  })
  await button('Correct tilt').click()
  await mpr.locator('body[data-held-still]').waitFor()
  await mpr.getByText('Tilt corrected (15°)').waitFor()
  await leansBy(0)
  // The correction has moved what lay under the ends of the drawing, so that has ended. Nobody is asked about it any more.
  await length.waitFor({ state: 'detached' })
  expect(await button(/^Undo/).isDisabled()).toBe(true)
  await exit(mpr)
  await open('Rod')
  await leansBy(0)
  await button('Use original geometry').click()
  await leansBy(Math.tan(Math.PI / 12))
})

it('fits a window that gets another size while the planes are made', async () => {
  await open('Rod')
  // A change of the tilt correction has all views built anew.
  await mpr.evaluate(() => {
    const main = document.querySelector('main')!
    const watch = new MutationObserver((changes) => {
      if (!changes.some(({ addedNodes }) => [...addedNodes].some((node) => node instanceof HTMLElement && node.querySelector('canvas')))) return
      watch.disconnect()
      main.style.width = '60%'
    })
    watch.observe(main, { childList: true, subtree: true })
  })
  await button('Correct tilt').click()
  await eventually('narrow views', () => mpr.evaluate(() => document.querySelector('main')!.style.width !== ''))
  await eventually('as many pixels as there is room for', () =>
    mpr.evaluate(() => [...document.querySelectorAll<HTMLCanvasElement>('[data-plane] canvas')].every((canvas) => canvas.width === canvas.clientWidth)))
  await button('Use original geometry').click()
})

it('measures truly where the tilt is too much to be corrected, and goes on saying that the views are askew', async () => {
  await open('Steep')
  const [a, b] = await balls('sagittal', 2) as [Spot, Spot]
  expect(await lengthBetween('sagittal', a, b)).toEqual(near(Math.hypot(20, 40)))
  await button('Correct tilt').click()
  await mpr.getByText(/gantry tilt of about 35°.* skewed.* Tilt above 30° cannot be corrected here\.$/).waitFor()
  expect(await button('Correct tilt').count()).toBe(0)
})

it('asks for the words of an arrow until the user goes on with something else, and takes what he has typed', async () => {
  await open('Balls')
  const question = mpr.getByRole('textbox', { name: 'Arrow (optional text)' })
  const axial = (await mpr.locator('[data-plane=axial] canvas').boundingBox())!
  const inAxial = (right: number, down: number): Place => [axial.x + axial.width * right, axial.y + axial.height * down]
  const goOn = [() => button(/^Length$/).click(), () => mpr.locator('[data-plane=sagittal]').click({ position: { x: 5, y: 60 } })]
  for (const [index, next] of goOn.entries()) {
    await button('Rectangle, ellipse, and arrow tools').click()
    await mpr.getByRole('button', { name: 'Arrow', exact: true }).click()
    await drag(inAxial(0.4, 0.2 + index / 5), inAxial(0.6, 0.2 + index / 5))
    await question.waitFor()
    await mpr.mouse.click(...inAxial(0.1, 0.9))
    await mpr.keyboard.type(`word ${index}`)
    await next()
    await mpr.locator('[data-plane=axial] .svg-layer').getByText(`word ${index}`).waitFor()
    await question.waitFor({ state: 'detached' })
  }
  // The press in the other plane has begun an arrow there, which must not keep this one from being drawn.
  await mpr.waitForTimeout(500)
  await drag(inAxial(0.4, 0.7), inAxial(0.6, 0.7))
  await question.waitFor()
})

it('keeps the colours of a tool open while one takes it, until one presses beside both', async () => {
  await open('Balls')
  await mpr.setViewportSize({ width: 1280, height: 700 })
  const colours = mpr.getByRole('dialog', { name: 'Length appearance' })
  await button('Length style').click()
  await button(/^Length$/).click()
  expect([await button(/^Length$/).getAttribute('aria-pressed'), await colours.isVisible()]).toEqual(['true', true])
  await button(/^Angle$/).click()
  await colours.waitFor({ state: 'detached' })
})

it('goes on taking keys after its planes were printed, which names no patient', async () => {
  await open('Balls')
  await button('Export').click()
  const title = await mpr.title()
  const printed = mpr.evaluate(() => new Promise((resolve) => {
    new MutationObserver(([change]) => resolve(change!.addedNodes[0]!.textContent)).observe(document.querySelector('title')!, { childList: true })
  }))
  await mpr.getByRole('menuitem', { name: 'Print MPR layout' }).click()
  expect([await printed, await mpr.title()]).toEqual(['Orvelle MPR', title])
  // The picture is printed from a frame of its own, once it can be drawn there.
  await mpr.locator('iframe').evaluate((frame: HTMLIFrameElement) => frame.contentDocument!.images[0]!.decode())
  await mpr.keyboard.press('F4')
  await mpr.getByRole('button', { name: /^Maximize/, pressed: true }).waitFor()
  const copied = await nextCopy(mpr)
  await Promise.all([mpr.getByText('Image copied').waitFor(), mpr.keyboard.press('Control+Shift+C')])
  expect((await copied()).length).toBeGreaterThan(1000)
})

it('hides the figures of measurements also in the next such window, but never in the main one', async () => {
  await chooseSeries(main, 'Balls')
  const cell = (await main.locator('.ov-stack-viewport').first().boundingBox())!
  await main.locator('.ov-stack-viewport').first().click()
  await main.keyboard.press('b')
  // The tools of the section lie over the image.
  await main.keyboard.press('Escape')
  await main.mouse.move(cell.x + cell.width / 3, cell.y + cell.height / 2)
  await main.mouse.down()
  await main.mouse.move(cell.x + cell.width / 2, cell.y + cell.height / 2, { steps: 4 })
  await main.mouse.up()
  const figures = main.locator('.ov-stack-viewport .svg-layer').getByText(/^L: /).first()
  await figures.waitFor()
  const length = () => mpr.locator('[data-plane=coronal] .svg-layer text').filter({ hasText: 'mm' })
  const openAndMeasure = async (width: number) => {
    await open('Balls')
    await mpr.setViewportSize({ width, height: 700 })
    const [a, b] = await balls('coronal', 3) as [Spot, Spot]
    await button(/^Length$/).click()
    await drag(await placeOf('coronal', a), await placeOf('coronal', b))
  }
  await openAndMeasure(1280)
  await length().waitFor()
  await button('Hide measurement readouts').click()
  await length().waitFor({ state: 'detached' })
  await exit(mpr)
  await figures.waitFor()

  // Here is no room for all buttons, so this one is in a menu and the toolbar still a single row.
  await openAndMeasure(960)
  await button('Measure colors & labels').click()
  expect((await mpr.getByRole('toolbar').boundingBox())!.height).toBeLessThan(60)
  expect(await length().count()).toBe(0)
  await mpr.getByRole('radio', { name: 'Labels on' }).click()
  await length().waitFor()
})

it('says that images are missing where it shows black', async () => {
  await open('Damaged')
  await mpr.getByText('1 of 40 images in this series failed to load').waitFor()
})

it('keeps what was drawn and where the planes stand, in every layout and after the graphics were lost', async () => {
  await open('Balls')
  const [a, , c] = await balls('coronal', 3) as [Spot, Spot, Spot]
  await mpr.mouse.click(...await placeOf('coronal', c))
  await button(/^Length$/).click()
  // The line begins where the planes cross. The other planes pass through that end, but do not contain the line.
  await drag(await placeOf('coronal', c), await placeOf('coronal', a))
  const length = mpr.locator('[data-plane=coronal] .svg-layer text').filter({ hasText: /^40(\.\d)? mm$/ })
  await length.waitFor()
  expect(await mpr.locator('.svg-layer text').count()).toBe(1)
  // Once it is selected, all planes show where it lies, and not only after they have moved.
  const [from, to] = [await placeOf('coronal', c), await placeOf('coronal', a)]
  await mpr.mouse.move((from[0] + to[0]) / 2 + 3, (from[1] + to[1]) / 2 + 3)
  await mpr.mouse.move((from[0] + to[0]) / 2, (from[1] + to[1]) / 2, { steps: 3 })
  await mpr.mouse.down()
  await mpr.mouse.up()
  await expect.poll(() => mpr.locator('.svg-layer circle[r="5.5"]').count()).toBe(3 * 2)

  // After a dialog no element has the keyboard focus. If the menu then gave it to a button, Enter would press that.
  const keyboardOwner = () => mpr.evaluate(() => document.activeElement?.tagName)
  await mpr.evaluate(() => (document.activeElement as HTMLElement).blur())
  await button('MPR layout').click()
  await mpr.getByRole('menuitemradio', { name: '3 columns' }).click()
  await balls('axial', 2)
  expect(await keyboardOwner()).toBe('BODY')
  await mpr.locator('[data-plane=coronal]').click({ position: { x: 5, y: 5 } })
  await mpr.keyboard.press('Enter')
  await mpr.locator('[data-plane=axial]').waitFor({ state: 'hidden' })
  await length.waitFor()
  const alone = await balls('coronal', 3)

  await crashGraphics(program)
  await eventually('the recovery', () => countRecoveries(program) > 0)
  await eventually('the same picture', async () => JSON.stringify(await spots('coronal')) === JSON.stringify(alone))
  await length.waitFor()
  await mpr.keyboard.press('F4')
  await balls('axial', 2)

  // The crosshairs lie beneath what was drawn, also when they come back later.
  const crosshairs = mpr.locator('[data-plane=coronal] .svg-layer > g:has(path)')
  await button('Show / hide crosshair axes').click()
  await crosshairs.waitFor({ state: 'detached' })
  await button('Show / hide crosshair axes').click()
  await crosshairs.waitFor()
  expect(await crosshairs.evaluate((group) => group.previousSibling)).toBeNull()

  await mpr.keyboard.press('Tab')
  expect(await keyboardOwner()).toBe('BUTTON')
})

/** Waits until the 3-D view shows the rod upright, from the front, and nothing beside it. */
const rodInTheRound = () =>
  eventually('a rod in the round', () =>
    mpr.evaluate(() => {
      const canvas = document.querySelector<HTMLCanvasElement>('#volume3d-view canvas')
      if (!canvas?.width) return false
      const { width, height } = canvas
      const redAt = (share: number) => canvas.getContext('2d')!.getImageData(width * share, height / 2, 1, 1).data[0]!
      return redAt(1 / 2) > 40 && redAt(1 / 8) < 10
    }))

it('shows the volume in the round beside the planes, whatever becomes of them', async () => {
  await open('Rod')
  await button('MPR layout').click()
  await mpr.getByRole('menuitemradio', { name: '3 columns' }).click()
  await button('Show 3D panel').click()
  await rodInTheRound()
  await leansBy(Math.tan(Math.PI / 12))
  await button('Correct tilt').click()
  await leansBy(0)
  await rodInTheRound()

  const before = countRecoveries(program)
  await crashGraphics(program)
  await eventually('the recovery', () => countRecoveries(program) > before)
  await leansBy(0)
  await rodInTheRound()

  // At this size the views do not begin at whole pixels of the page.
  await mpr.setViewportSize({ width: 1280, height: 800 })
  await rodInTheRound()
  // The picture has the planes alone, side by side as without the 3-D view.
  await button('Export').click()
  const file = path.join(program.userData, 'views.png')
  await program.answerDialog(file)
  await mpr.getByRole('menuitem', { name: 'Save MPR snapshot' }).click()
  const png = await eventually('the picture', () => readFile(file).catch(() => undefined))
  const [lit, seeThrough, size] = await (await canvasWith(mpr, png)).evaluate((picture) => {
    const { data } = picture.getContext('2d')!.getImageData(0, 0, picture.width, picture.height)
    const count = (channel: number, isCounted: (value: number) => boolean) => data.filter((value, at) => at % 4 === channel && isCounted(value)).length
    return [count(0, (red) => red > 100), count(3, (opacity) => opacity < 255), [picture.width, picture.height]] as const
  })
  const { width, height } = (await mpr.locator('[data-plane=axial]').boundingBox())!
  expect([lit > 500, seeThrough, size]).toEqual([true, 0, [3 * Math.round(width - 2) + 2 * 8, Math.round(height - 2)]])

  await button('MPR layout').click()
  await mpr.getByRole('menuitemradio', { name: '3 columns' }).click()
  await mpr.locator('#volume3d-view').waitFor({ state: 'detached' })
  await leansBy(0)
})

it('says why a short series has no planes, and lets the user give up at any time', async () => {
  await chooseSeries(main, 'Short')
  await openButton().hover()
  await main.getByRole('tooltip').getByText('need at least 32 slices').waitFor()
  await chooseSeries(main, 'Balls')
  const window = await openWindow(openButton())
  await window.keyboard.press('Escape').catch(() => {})
  await eventually('either the planes or the end', async () => window.isClosed() || (await window.locator('[data-plane]').count().catch(() => 0)) === 3)
  if (!window.isClosed()) await exit(window)
  await open('Balls')
  await balls('coronal', 3)
})

it('opens on the screen of its main window, though the first screen is smaller', async () => {
  const files = Object.fromEntries(imagesOf('Balls', 1, SLICES, ballsAt))
  const { page, close } = await startProgram({ files, env: { ORVELLE_TEST_SCREEN: '1024x640}{1600x1000' } })
  const session = await page.context().newCDPSession(page)
  const { windowId } = await session.send('Browser.getWindowForTarget')
  for (const bounds of [{ windowState: 'normal' }, { left: 1100 }] as const) await session.send('Browser.setWindowBounds', { windowId, bounds })
  const window = await openWindow(page.getByRole('button', { name: /^Open MPR/ }))
  await expect.poll(() => window.evaluate(() => [screenX > 1024, outerWidth > 1024])).toEqual([true, true])
  await close()
})
