/** Curved MPR shows what lies along a line as a straight image: true to size, with left and right where they belong. */
import { readFile } from 'node:fs/promises'
import path from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, expect, it } from 'vitest'
import { makePhantom } from './dicom/make-phantom.ts'
import { chooseSeries, openWindow } from './open-series.ts'
import { eventually, startProgram, type RunningProgram } from './start-program.ts'
import { whiteSpots, type Spot } from './white-spots.ts'

/** The volume measures 100 mm from right to left and from front to back, and 120 mm in height. */
const [SLICES, SLICE_MM] = [60, 2]
const SHAPE = { Rows: 100, Columns: 100, PixelSpacing: [1, 1], WindowCenter: 100, WindowWidth: 200 } as const
type Place = readonly [x: number, y: number, z: number]

const BALL_MM = 6
/** Two balls lie 50 mm apart in an upright tube. The third lies between them in height, on the patient's right. */
const UPRIGHT: readonly Place[] = [[50, 50, 34], [50, 50, 84], [20, 50, 66]]
/** The radius of an arch that leads from the patient's front over the top to the back. */
const ARCH_MM = 30
const onArch = (degrees: number): Place => {
  const angle = (degrees * Math.PI) / 180
  return [50, 50 - ARCH_MM * Math.cos(angle), 50 + ARCH_MM * Math.sin(angle)]
}
const [ARCH_FROM, ARCH_TO] = [10, 170]
const ARCH = [onArch(ARCH_FROM), onArch(ARCH_TO)]

let program: RunningProgram
let main: Page
let view: Page

const imagesOf = (name: string, number: number, balls: readonly Place[], isTube: (place: Place) => boolean) =>
  makePhantom({ name, number, slices: SLICES, sliceMm: SLICE_MM, image: SHAPE }, (...place) => {
    const isBall = balls.some((ball) => Math.hypot(...ball.map((at, axis) => at - place[axis]!)) < BALL_MM / 2)
    return isBall ? 1000 : isTube(place) ? 120 : 40
  })

beforeAll(async () => {
  program = await startProgram({ files: Object.fromEntries([
    ...imagesOf('Upright', 1, UPRIGHT, ([x, y]) => Math.hypot(x - 50, y - 50) < 5),
    ...imagesOf('Arch', 2, ARCH, ([x, y, z]) => Math.hypot(x - 50, Math.hypot(y - 50, z - 50) - ARCH_MM) < 4),
  ]) })
  main = program.page
  await main.getByRole('slider', { name: 'Slice scroller' }).waitFor()
})

afterAll(() => program?.close())

const button = (name: string) => view.getByRole('button', { name, exact: true })

async function open(name: string): Promise<void> {
  await chooseSeries(main, name)
  view = await openWindow(main.getByRole('button', { name: /^Open curved/ }))
  await view.setViewportSize({ width: 1280, height: 800 })
  await view.getByRole('toolbar').waitFor()
  // The help opens by itself only until the user has read it.
  const help = view.getByRole('dialog', { name: 'How to use Curved MPR' })
  if (await view.evaluate(() => localStorage.getItem('orvelle.curvedMpr.helpSeen.v1'))) {
    expect(await help.count()).toBe(0)
  } else {
    // It can be read while the volume loads, and Escape closes it and not the window.
    await help.waitFor()
    await view.keyboard.press('Escape')
    await help.waitFor({ state: 'detached' })
  }
  await view.locator('[data-plane]').first().waitFor()
  await view.getByText('Building volume').waitFor({ state: 'detached' })
}

afterEach(async () => {
  if (view.isClosed()) return
  // The window may close before the click has been answered.
  await Promise.all([view.waitForEvent('close'), button('Exit').click().catch(() => {})])
})

type View = 'coronal' | 'sagittal' | 'crossSection'
const reference = (plane: 'coronal' | 'sagittal') => view.locator(`[data-plane=${plane}] canvas`).first()
const image = (of: View) => view.locator(`[data-view=${of}] canvas`)
type Picture = ReturnType<typeof image>

const ballsIn = (picture: Picture, count: number): Promise<readonly Spot[]> =>
  eventually(`${count} balls`, async () => {
    const found = await whiteSpots(picture)
    return found.length === count ? found : undefined
  })

/** The two balls in the tube, and the one beside it. */
async function upright(picture: Picture): Promise<{ readonly right: Spot; readonly upper: Spot; readonly lower: Spot }> {
  const [right, ...others] = await ballsIn(picture, 3)
  const [upper, lower] = others.toSorted((a, b) => a.y - b.y)
  return { right: right!, upper: upper!, lower: lower! }
}

async function press(picture: Picture, { x, y }: Pick<Spot, 'x' | 'y'>): Promise<void> {
  const box = (await picture.boundingBox())!
  await view.mouse.click(box.x + x, box.y + y)
}

const points = () => view.locator('[data-point]')

/** Draws a line along the tube, from above its upper ball to below its lower one. */
async function drawUpright(): Promise<void> {
  await open('Upright')
  const { upper, lower } = await upright(reference('coronal'))
  await press(reference('coronal'), { x: upper.x, y: upper.y - 40 })
  await press(reference('coronal'), { x: lower.x, y: lower.y + 40 })
  expect(await points().count()).toBe(2)
}

const length = async (of: View) => Number.parseFloat((await image(of).getAttribute('aria-description')) ?? '')

/** Whether the middle of the ball has the colour of a mark. */
const isMarked = (of: View, { x, y }: Spot) =>
  image(of).evaluate((canvas, [column, row]) => {
    const [red, , blue] = (canvas as HTMLCanvasElement).getContext('2d')!.getImageData(column, row, 1, 1).data
    return blue! > 200 && red! < 120
  }, [Math.round(x), Math.round(y)] as const)

it('measures along the strip what is there, at every zoom, and the marks stay on what they mark', async () => {
  await drawUpright()
  // This press only closes the help.
  await button('How to use').click()
  await press(reference('coronal'), { x: 40, y: 400 })
  await view.getByRole('dialog', { name: 'How to use Curved MPR' }).waitFor({ state: 'detached' })
  expect(await points().count()).toBe(2)
  await button('Correct curve').click()
  for (const zoom of ['Zoom in', 'Zoom in', 'Zoom out', 'Zoom out', 'Zoom out'] as const) {
    await button('Measure').click()
    await press(image('coronal'), (await upright(image('coronal'))).upper)
    // The zoom changes between the two presses, and again after the second one.
    await button(zoom).click()
    await press(image('coronal'), (await upright(image('coronal'))).lower)
    expect(await length('coronal')).toBeCloseTo(50, -0.3)
    const { upper, lower } = await upright(image('coronal'))
    expect([await isMarked('coronal', upper), await isMarked('coronal', lower)]).toEqual([true, true])
    await button('Measure').click()
  }

  await button('Measure').click()
  // Above the middle of the line, where its figure would stand, is a letter.
  const letter = (await view.locator('[data-view=coronal] [data-edge=bottom]').boundingBox())!
  const strip = (await image('coronal').boundingBox())!
  const [x, y] = [letter.x - strip.x + letter.width / 2, letter.y - strip.y + letter.height]
  for (const aside of [-15, 15]) await press(image('coronal'), { x: x + aside, y })
  const written = (top: number) => image('coronal').evaluate((canvas, place) => {
    const { data } = (canvas as HTMLCanvasElement).getContext('2d')!.getImageData(...place)
    return data.some((_, at) => at % 4 === 0 && data[at] === 200 && data[at + 1] === 240)
  }, [x - letter.width / 2, top, letter.width, letter.height] as [number, number, number, number])
  expect([await written(y - letter.height), await written(y - 2 * letter.height - 4)]).toEqual([false, true])
})

it('has the patient’s right on the same side in every view', async () => {
  await drawUpright()
  await button('Correct curve').click()
  const middleOf = (picture: Picture) => picture.evaluate((canvas) => canvas.clientWidth / 2)
  const { right: inReference } = await upright(reference('coronal'))
  const { right: inStrip } = await upright(image('coronal'))
  // The wheel moves the cross section up to the ball.
  await image('coronal').hover()
  await view.mouse.wheel(0, -100)
  const [across] = await ballsIn(image('crossSection'), 1)
  expect(inReference.x).toBeLessThan(await middleOf(reference('coronal')))
  expect(inStrip.x).toBeLessThan(await middleOf(image('coronal')))
  expect(across!.x).toBeLessThan(await middleOf(image('crossSection')))
  for (const place of ['[data-plane=coronal]', '[data-view=coronal]', '[data-view=crossSection]']) {
    expect(await view.locator(`${place} [data-edge=left]`).textContent()).toBe('R')
  }
})

it('shows a bent tube straight and in its true length', async () => {
  await open('Arch')
  await view.getByRole('radio', { name: 'Sagittal' }).click()
  // The letters of the directions appear together with the picture.
  await view.locator('[data-plane=sagittal] [data-edge=left]').waitFor()
  const [front, back] = await ballsIn(reference('sagittal'), 2) as [Spot, Spot]
  const pixels = (back.x - front.x) / (ARCH[1]![1] - ARCH[0]![1])
  for (let degrees = 0; degrees <= 180; degrees += 30) {
    const [, y, z] = onArch(degrees)
    await press(reference('sagittal'), { x: front.x + (y - ARCH[0]![1]) * pixels, y: front.y - (z - ARCH[0]![2]) * pixels })
  }
  await button('Assist').click()
  await button('Correct curve').click()
  await button('Measure').click()
  const [upper, lower] = (await ballsIn(image('coronal'), 2)).toSorted((a, b) => a.y - b.y) as [Spot, Spot]
  expect(upper.x).toBeCloseTo(lower.x, -0.5)
  const strip = (await image('coronal').boundingBox())!
  await view.mouse.move(strip.x + upper.x, strip.y + upper.y)
  await view.mouse.down()
  await view.mouse.move(strip.x + lower.x, strip.y + lower.y, { steps: 4 })
  await view.mouse.up()
  expect(await length('coronal')).toBeCloseTo(((ARCH_TO - ARCH_FROM) * Math.PI * ARCH_MM) / 180, -0.5)
})

it('lets the line be changed and taken back, and never shows images of another line', async () => {
  await drawUpright()
  const { upper } = await upright(reference('coronal'))
  await press(reference('coronal'), { x: upper.x + 20, y: upper.y + 60 })
  expect(await points().count()).toBe(3)
  const place = async () => (await points().nth(1).boundingBox())!
  await button('Correct curve').click()
  await button('Draw').click()
  const before = await place()
  const strip = await whiteSpots(image('coronal'))
  await view.mouse.move(before.x + 7, before.y + 7)
  await view.mouse.down()
  await view.mouse.move(before.x + 57, before.y + 7, { steps: 5 })
  await eventually('strips that follow the line', async () => JSON.stringify(await whiteSpots(image('coronal'))) !== JSON.stringify(strip))
  await view.mouse.up()
  expect((await place()).x).toBeCloseTo(before.x + 50, -0.5)

  await view.keyboard.press('Control+Z')
  expect(await place()).toEqual(before)
  await eventually('the strips as before', async () => JSON.stringify(await whiteSpots(image('coronal'))) === JSON.stringify(strip))
  await points().nth(1).dblclick()
  expect(await points().count()).toBe(2)
  await view.getByText('Draw a centerline (or Assist), then Correct curve').first().waitFor()
  await button('Clear').click()
  expect(await points().count()).toBe(0)
  await button('Undo (Ctrl+Z)').click()
  await button('Undo (Ctrl+Z)').click()
  expect(await points().count()).toBe(3)
  await image('coronal').waitFor()

  await button('Correct curve').click()
  expect(await points().count()).toBe(0)
  await button('Undo (Ctrl+Z)').click()
  expect(await points().count()).toBe(2)
})

it('goes as far along the line with a touchpad as with a wheel, and nowhere in a pinch', async () => {
  await open('Upright')
  await button('Assist').click()
  await button('Correct curve').click()
  const position = async () => Number.parseInt((await view.locator('[data-view=coronal]').getByText(/^Im: /).textContent())!.slice(4), 10)
  const before = await position()
  // All events in one go: on a slow machine a pause between them would begin another gesture.
  await image('coronal').evaluate((canvas) => {
    const turn = (how: WheelEventInit) => canvas.dispatchEvent(new WheelEvent('wheel', { bubbles: true, cancelable: true, ...how }))
    for (let part = 0; part < 20; part++) turn({ deltaY: 20, ctrlKey: true })
    for (let part = 0; part < 20; part++) turn({ deltaY: 5 })
  })
  await eventually('another position', async () => (await position()) !== before)
  expect(Math.abs((await position()) - before)).toBeLessThanOrEqual(10)
})

it('sets a point for a double click, and drags it on the slice that is on screen', async () => {
  await open('Upright')
  const box = (await reference('coronal').boundingBox())!
  const [x, y] = [box.x + box.width / 2, box.y + box.height / 2]
  await view.mouse.dblclick(x, y)
  await view.mouse.click(x, y + 60)
  expect(await points().count()).toBe(2)
  await view.mouse.move(x, y)
  await view.mouse.down()
  const slice = view.locator('[data-plane=coronal]').getByRole('slider')
  const before = await slice.getAttribute('aria-valuenow')
  for (let notch = 0; notch < 5; notch++) await view.mouse.wheel(0, 100)
  await eventually('another slice', async () => (await slice.getAttribute('aria-valuenow')) !== before)
  await view.mouse.move(x + 10, y)
  await view.mouse.up()
  await view.getByRole('radio', { name: 'Sagittal' }).click()
  await view.locator('[data-plane=sagittal] [data-point]').first().waitFor()
  const [dragged, left] = await points().evaluateAll((circles) => circles.map((circle) => Number(circle.getAttribute('cx'))))
  expect(Math.abs(dragged! - left!)).toBeGreaterThan(1)

  // From the side, the first point lies beside the slice that is on screen. Moving it there must not change where it lies as seen from the front.
  // The hand seldom takes hold of its very middle.
  const point = (await points().first().boundingBox())!
  await view.mouse.move(point.x + 11, point.y + 7)
  await view.mouse.down()
  await view.mouse.move(point.x + 51, point.y + 7, { steps: 4 })
  await view.mouse.up()
  expect((await points().first().boundingBox())!.x).toBeCloseTo(point.x + 40, -0.5)
  await view.getByRole('radio', { name: 'Coronal' }).click()
  await view.locator('[data-plane=coronal] [data-point]').first().waitFor()
  const [moved, below] = await points().evaluateAll((circles) => circles.map((circle) => Number(circle.getAttribute('cx'))))
  expect(moved! - below!).toBeCloseTo(10, -0.5)

  // A press right beside a point means that point, but not where the point lies far behind the slice.
  const pressBeside = () => view.mouse.click(x + 10, y + 60)
  await pressBeside()
  expect(await points().count()).toBe(2)
  const near = Number(await slice.getAttribute('aria-valuenow'))
  for (let notch = 0; notch < 20; notch++) await view.mouse.wheel(0, 100)
  await eventually('a slice far away', async () => Math.abs(Number(await slice.getAttribute('aria-valuenow')) - near) > 15)
  await pressBeside()
  expect(await points().count()).toBe(3)
})

it('sets a point where a finger taps, and none where fingers scroll or zoom, and pulls it as far as the finger goes', async () => {
  await open('Upright')
  const box = (await reference('coronal').boundingBox())!
  const [x, y] = [box.x + box.width / 2, box.y + box.height / 2]
  const screen = await view.context().newCDPSession(view)
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...fingers: readonly number[]) =>
    screen.send('Input.dispatchTouchEvent', { type, touchPoints: fingers.map((right, id) => ({ x: x + right, y, id })) })
  await touch('touchStart', 0)
  await touch('touchMove', 40)
  await touch('touchEnd')
  await touch('touchStart', -20)
  await touch('touchStart', -20, 20)
  await touch('touchEnd')
  await touch('touchStart', 0)
  await touch('touchEnd')
  await eventually('the point', async () => (await points().count()) > 0)
  expect(await points().count()).toBe(1)
  const place = async () => Number(await points().getAttribute('cx'))
  const before = await place()
  await touch('touchStart', 0)
  for (const px of [20, 40, 60]) await touch('touchMove', px)
  await touch('touchEnd')
  expect((await place()) - before).toBeCloseTo(60, 0)
})

it('measures from tap to tap, though a finger rolls as it taps', async () => {
  await drawUpright()
  await button('Correct curve').click()
  await button('Measure').click()
  const { upper, lower } = await upright(image('coronal'))
  const strip = (await image('coronal').boundingBox())!
  const screen = await view.context().newCDPSession(view)
  for (const ball of [upper, lower]) {
    const place = { x: strip.x + ball.x, y: strip.y + ball.y }
    await screen.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [place] })
    await screen.send('Input.dispatchTouchEvent', { type: 'touchMove', touchPoints: [{ ...place, x: place.x + 12 }] })
    await screen.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
  }
  expect(await length('coronal')).toBeCloseTo(50, -0.3)
})

it('tells the window as it is, whatever was typed before, and has the keys back from the field', async () => {
  await drawUpright()
  const width = view.getByLabel('WW')
  for (const [typed, taken] of [['1,000', '1000'], ['1,5', '2'], ['80', '80']] as const) {
    await width.fill('')
    await width.pressSequentially(typed)
    await width.blur()
    expect(await width.inputValue()).toBe(taken)
  }
  const field = view.getByLabel('WL')
  await field.fill('41')
  await field.press('ArrowUp')
  expect(await field.inputValue()).toBe('42')
  // Not a screenshot: the corners of the frame around it are not always drawn quite alike.
  const picture = () => reference('coronal').evaluate((canvas) => (canvas as HTMLCanvasElement).toDataURL())
  const isAsIn = async (earlier: string) => earlier === (await picture())
  const before = await picture()
  await view.getByText('Bone', { exact: true }).click()
  expect(await field.inputValue()).toBe('300')
  await eventually('the picture in it', async () => !(await isAsIn(before)))
  // The right button changes the window of a reference view alone. The preset, though marked, gives it back its own.
  const inBone = await picture()
  await reference('coronal').hover()
  await view.mouse.down({ button: 'right' })
  await view.mouse.move(300, 300, { steps: 4 })
  await view.mouse.up({ button: 'right' })
  await eventually('another window', async () => !(await isAsIn(inBone)))
  expect(await field.inputValue()).toBe('300')
  await view.getByText('Bone', { exact: true }).click()
  await eventually('the window of the preset', () => isAsIn(inBone))
  await view.keyboard.press('Control+Z')
  expect(await points().count()).toBe(1)
})

it('saves the images where the user says, and that they are straightened', async () => {
  await open('Upright')
  await button('Assist').click()
  await button('Correct curve').click()
  const file = path.join(program.userData, 'vessel.png')
  await program.answerDialog(file)
  await button('Export PNG').click()
  const saved = await eventually('the file', () => readFile(file).catch(() => undefined))
  const panel = (await view.locator('#curved-mpr-images').boundingBox())!
  expect([saved.readUInt32BE(16), saved.readUInt32BE(20)]).toEqual([Math.round(panel.width), Math.round(panel.height)])
  expect(await view.locator('[data-in-picture]', { hasText: 'Straightened' }).count()).toBe(2)
  expect(program.output()).toMatch(/Orvelle_CPR_viewport_\d{4}-\d\d-\d\d\.png/)
})
