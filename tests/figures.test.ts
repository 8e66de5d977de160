/** The figure beside a drawing is that drawing's, whatever was done to it, and Ctrl+Z takes back the last thing. */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { makeDicom } from './dicom/make-dicom.ts'
import { makeSeries } from './dicom/make-series.ts'
import { pauseIn, tapKey } from './open-series.ts'
import { eventually, startProgram, type RunningProgram } from './start-program.ts'

/** The images are squares of this width, with a pixel for each millimetre. */
const SIDE_MM = 64

/** The imaging toolkit takes presses that follow each other faster for a double click. */
const APART_MS = 450

/** In mm from the upper left corner of the image. */
type Place = readonly [x: number, y: number]
type Line = readonly Place[]

let program: RunningProgram
let page: Page

const cell = () => page.getByRole('region', { name: 'Viewport 1' })
const image = () => cell().locator('.ov-stack-viewport')
const strip = () => page.getByRole('toolbar', { name: 'Viewport tools' })

/** The values rise evenly, so that the mean of a region is the value in its middle. */
const valueAt = ([x, y]: Place) => 8 * (x - 0.5) + (y - 0.5)

beforeAll(async () => {
  const shape = { Rows: SIDE_MM, Columns: SIDE_MM, PixelSpacing: [1, 1] }
  const series = makeSeries({ slices: 8 }, shape).map((slice, index) => [`IM${index}`, makeDicom(slice, { pixel: (x, y) => 8 * x + y })] as const)
  program = await startProgram({ files: Object.fromEntries(series) })
  page = program.page
  await page.setViewportSize({ width: 1280, height: 800 })
  await cell().getByText('Slice 1 /').waitFor()
})

afterAll(() => program?.close())

/** Presses a button of the strip, whose section may be closed. */
async function press(section: string, name: RegExp): Promise<void> {
  const button = strip().getByRole('button', { name }).first()
  if (!(await button.isVisible())) await strip().getByRole('button', { name: section, exact: true }).click()
  await button.click()
}

beforeEach(async () => {
  await cell().press('Enter')
  await page.keyboard.press('Home')
  await eventually('an image without drawings', async () => {
    const { texts, lines } = await drawn()
    if (texts.length === 0 && lines.length === 0) return true
    await page.keyboard.press('Control+z')
    return undefined
  })
})

async function placesOf(line: Line): Promise<readonly Place[]> {
  const { x, y, width, height } = (await image().boundingBox())!
  const side = Math.min(width, height)
  return line.map(([right, down]) => [x + (width - side) / 2 + (right / SIDE_MM) * side, y + (height - side) / 2 + (down / SIDE_MM) * side])
}

async function moveAlong(line: Line): Promise<void> {
  for (const place of await placesOf(line)) await page.mouse.move(...place, { steps: 2 })
}

/** Presses at the first place, moves along the others, and releases the button at the last. */
async function drag([start, ...way]: Line, button: 'left' | 'right' = 'left'): Promise<void> {
  await moveAlong([start!])
  await page.mouse.down({ button })
  await moveAlong(way)
  await page.mouse.up({ button })
  await pauseIn(page, APART_MS)
}

type Drawn = {
  readonly texts: readonly string[]
  /** Places along each line, or round each region. For a text alone, its place. */
  readonly lines: readonly Line[]
}

/** Reads from the screen what is drawn. */
async function drawn(): Promise<Drawn> {
  const { texts, lines, width, height } = await image().evaluate((cell) => {
    const layer = cell.querySelector('.svg-layer')!
    // A line beside a shape leads to its words, as do those without a width. A circle beside anything marks what the pointer is on.
    const parts = ['path, polyline, rect, ellipse', 'line:not([stroke-width="0"], [stroke-dasharray])', 'circle', 'g[data-annotation-uid]']
      .map((kind) => [...layer.querySelectorAll<SVGGraphicsElement>(`:scope > :is(${kind})`)])
      .find(({ length }) => length > 0) ?? []
    return {
      texts: [...layer.querySelectorAll('tspan')].flatMap(({ textContent }) => textContent || []),
      lines: parts.map((part) => Array.from({ length: 101 }, (_, at) => {
        const place = part instanceof SVGGeometryElement ? part.getPointAtLength((part.getTotalLength() * at) / 100) : new DOMPoint()
        const { x, y } = place.matrixTransform(part.getCTM()!)
        return [x, y] as const
      })),
      width: cell.clientWidth,
      height: cell.clientHeight,
    }
  })
  const side = Math.min(width, height)
  const inMm = ([x, y]: Place): Place => [((x - (width - side) / 2) / side) * SIDE_MM, ((y - (height - side) / 2) / side) * SIDE_MM]
  return { texts, lines: lines.map((line) => line.map(inMm)) }
}

/** How far what is drawn now lies from what was drawn before, in mm. */
async function changeSince(before: Drawn): Promise<number> {
  const now = await drawn()
  if (now.texts.join() !== before.texts.join() || now.lines.length !== before.lines.length) return Infinity
  const ways = now.lines.flatMap((line, index) => line.map(([x, y], at) => Math.hypot(x - before.lines[index]![at]![0], y - before.lines[index]![at]![1])))
  return Math.max(0, ...ways)
}

/** What is drawn lies this much off at most, in mm, because the screen has pixels. */
const SAME_MM = 0.2

const lengthOf = (line: Line) => line.slice(1).reduce((sum, [x, y], index) => sum + Math.hypot(x - line[index]![0], y - line[index]![1]), 0)

function degreesBetween(...lines: readonly Line[]): number {
  const [one = 0, other = 0] = lines.map((line) => Math.atan2(line.at(-1)![1] - line[0]![1], line.at(-1)![0] - line[0]![0]))
  const degrees = (Math.abs(one - other) * 180) / Math.PI
  return Math.min(degrees, 360 - degrees)
}

/** The value in the middle of what the line encloses, and its area. */
function within(line: Line): readonly [number, number] {
  let [area, sumX, sumY] = [0, 0, 0]
  for (const [index, [x, y]] of line.entries()) {
    const [toX, toY] = line[(index + 1) % line.length]!
    const part = (x * toY - toX * y) / 2
    area += part
    sumX += (part * (x + toX)) / 3
    sumY += (part * (y + toY)) / 3
  }
  return [valueAt([sumX / area, sumY / area]), Math.abs(area)]
}

type Figures = (lines: readonly Line[], texts: readonly string[]) => readonly number[]

const lengths: Figures = (lines) => lines.map(lengthOf).toSorted((a, b) => b - a)
/** The second side begins where the first one ends. */
const angle: Figures = ([one, other]) => [180 - degreesBetween(one!, other!)]
const cobb: Figures = ([one, other]) => [Math.min(degreesBetween(one!, other!), 180 - degreesBetween(one!, other!))]
const value: Figures = ([circle]) => within(circle!).slice(0, 1)
const region: Figures = ([outline]) => within(outline!)
const byHand: Figures = (lines, texts) => (texts.length === 1 ? lengths(lines, texts) : region(lines, texts))
const none: Figures = () => []

/** Waits until the figures on screen are those of what is drawn. Answers all that is there. */
async function settled(figures: Figures): Promise<Drawn> {
  let now = await drawn()
  await expect.poll(async () => {
    now = await drawn()
    const shown = (now.texts.join(' ').match(/-?\d+(\.\d+)?/g) ?? []).map(Number)
    const wanted = figures(now.lines, now.texts)
    const isTrue = shown.length >= wanted.length && wanted.every((figure, index) => Math.abs(figure - shown[index]!) <= 0.02 * figure + 1)
    return isTrue ? 'true' : `${now.texts.join(', ')} beside a drawing of ${wanted.join(', ')}`
  }).toBe('true')
  return now
}

const expectState = (state: Drawn) => expect.poll(() => changeSince(state)).toBeLessThan(SAME_MM)

/** A circle, or part of one. */
const round = ([x, y]: Place, radius: number, degrees: number): Line =>
  Array.from({ length: 25 }, (_, part) => {
    const turn = (part / 24) * (degrees / 180) * Math.PI
    return [x + radius * Math.cos(turn), y + radius * Math.sin(turn)]
  })

it.each<[string, section: string, tool: RegExp, Figures, making: readonly Line[], changes: readonly Line[]]>([
  ['a length', 'Measure', /^Length/, lengths, [[[15, 20], [40, 20]]], [[[40, 20], [45, 40]]]],
  ['a length and a width', 'Measure', /^Bidirectional/, lengths, [[[15, 25], [45, 25]]], [[[45, 25], [50, 35]]]],
  ['an angle', 'Measure', /^Angle/, angle, [[[15, 20], [40, 20]], [[45, 45]]], [[[15, 20], [20, 35]]]],
  ['a Cobb angle', 'Measure', /^Cobb/, cobb, [[[15, 15], [45, 20]], [[15, 50], [45, 45]]], [[[45, 45], [45, 35]]]],
  ['a probe', 'Measure', /^Pixel probe/, value, [[[30.5, 30.5]]], [[[30.5, 30.5], [45.5, 40.5]]]],
  ['a rectangle', 'Shapes', /^Rectangle/, region, [[[20, 20], [40, 35]]], [[[40, 35], [50, 50]]]],
  ['an ellipse', 'Shapes', /^Ellipse/, region, [[[30, 30], [42, 38]]], [[[42, 30], [50, 30]]]],
  ['an outline', 'Draw', /^Freehand/, byHand, [round([32, 32], 14, 360)], [
    // The hand quickly pulls the line outwards and comes back over it, and then cuts a piece off.
    [[45.6, 32], [54.4, 32], [49.2, 46.4], [37.4, 36.5]], [[22, 22], [10, 16], [10, 34], [22, 42], [26, 38]],
  ]],
  ['an outline drawn past its start', 'Draw', /^Freehand/, byHand, [round([32, 32], 14, 385)], []],
  ['an open line that is closed later', 'Draw', /^Freehand/, byHand, [round([32, 32], 14, 250)], [round([32, 32], 14, -110).toReversed()]],
  ['an arrow', 'Note', /^Arrow \(/, none, [[[20, 20], [40, 35]]], [[[40, 35], [45, 45]]]],
  ['a label', 'Note', /^Text label/, none, [[[20, 20]]], [[[22, 21], [42, 31]]]],
])('%s is measured, changed, undone and redone', async (_, section, tool, figures, making, changes) => {
  const states = [await drawn()]
  await press(section, tool)
  for (const line of making) await drag(line)
  if (section === 'Note') {
    await page.keyboard.type('here')
    await page.keyboard.press('Enter')
    await eventually('the words', async () => (await drawn()).texts.length > 0)
  }
  states.push(await settled(figures))
  for (const change of changes) {
    await drag(change)
    expect(await changeSince(states.at(-1)!)).toBeGreaterThan(1)
    states.push(await settled(figures))
  }
  for (const before of states.slice(0, -1).toReversed()) {
    await page.keyboard.press('Control+z')
    await expectState(before)
  }
  for (const next of states.slice(1)) {
    await page.keyboard.press('Control+y')
    await expectState(next)
  }
})

const shownSlice = () => page.getByRole('slider', { name: 'Slice scroller' }).getAttribute('aria-valuenow')

it.each(['ArrowDown', 'Space'])('leaves a line on its slice when %s comes while the hand moves its end', async (key) => {
  await press('Measure', /^Length/)
  await drag([[15, 20], [40, 20]])
  const made = await settled(lengths)
  await press('View', /^Scroll slices/)
  await cell().press('Enter')
  await moveAlong([[40, 20]])
  await page.mouse.down()
  await moveAlong([[45, 30]])
  const moved = await settled(lengths)
  await tapKey(page, key)
  await cell().getByText('Slice 2 /').waitFor()
  if (key === 'Space') await page.keyboard.press(key)
  // The rest of the movement neither pulls the line nor scrolls.
  const slice = await shownSlice()
  await moveAlong([[50, 60]])
  await page.mouse.up()
  expect(await shownSlice()).toBe(slice)
  await page.keyboard.press('Home')
  await expectState(moved)
  await page.keyboard.press('Control+z')
  await expectState(made)
})

it('waits for the second side of an angle while the right button sets the window', async () => {
  const look = () => cell().getByText('WL: ').textContent()
  const before = await look()
  await press('Measure', /^Angle/)
  await drag([[15, 20], [40, 20]])
  await drag([[30, 40], [40, 50]], 'right')
  expect(await look()).not.toBe(before)
  await drag([[45, 45]])
  const { lines } = await settled(angle)
  expect(lines.at(-1)!.at(-1)!.map(Math.round)).toEqual([45, 45])
})

it.each<[string, tool: RegExp, making: Line, change: Line, area: number]>([
  // The images are turned clockwise. The last corner of the rectangle is at the lower left then, and the right end of the ellipse below.
  ['a rectangle', /^Rectangle/, [[20, 20], [40, 35]], [[29, 40], [19, 50]], 30 * 25],
  ['an ellipse', /^Ellipse/, [[30, 30], [42, 38]], [[34, 42], [34, 46]], Math.PI * 16 * 8],
])('reshapes %s along its own sides while it lies turned on screen', async (_, tool, making, change, area) => {
  await press('Shapes', tool)
  await drag(making)
  await press('Image', /^Rotate 90/)
  await drag(change)
  const { texts, lines } = await drawn()
  await press('Image', /^Reset view/)
  expect(within(lines[0]!)[1] / area).toBeCloseTo(1, 1)
  expect(Number(/Area: (\d+)/.exec(texts.join())?.[1]) / area).toBeCloseTo(1, 1)
})

it('keeps the words where the user has put them, beside their drawing', async () => {
  const words = image().locator('.svg-layer text', { hasText: 'Mean' })
  await press('Shapes', /^Rectangle/)
  await drag([[20, 20], [40, 35]])
  const middle = async () => {
    const { x, y, width, height } = (await words.boundingBox())!
    return [x + width / 2, y + height / 2] as const
  }
  const pull = async ([x, y]: Place, right: number, down: number) => {
    await page.mouse.move(x, y)
    await page.mouse.down()
    await page.mouse.move(x + right, y + down, { steps: 4 })
    await page.mouse.up()
    await pauseIn(page, APART_MS)
  }
  // With the tool that draws rectangles, the movement would draw another one.
  await press('View', /^Scroll slices/)
  await pull(await middle(), -60, 90)
  const [x, y] = await middle()
  const [side] = await placesOf([[20, 28]])
  await pull(side!, 50, 30)
  await expect.poll(async () => (await middle()).map(Math.round)).toEqual([Math.round(x + 50), Math.round(y + 30)])
})

it.each<[string, tool: RegExp, making: readonly Line[]]>([
  ['an angle', /^Angle/, [[[30, 4], [32, 32]], [[30, 60]]]],
  ['a Cobb angle', /^Cobb/, [[[16, 12], [48, 16]], [[16, 52], [48, 48]]]],
])('writes the figure of %s at its middle, though lengths run along it', async (_, tool, making) => {
  await press('Measure', tool)
  for (const line of making) await drag(line)
  await press('Measure', /^Length/)
  for (const x of [27, 37]) await drag([[x, 6], [x, 58]])
  const [[, top], [, bottom]] = await placesOf([[32, 20], [32, 44]]) as [Place, Place]
  const { y, height } = (await image().locator('.svg-layer text', { hasText: '°' }).boundingBox())!
  expect(y).toBeGreaterThan(top)
  expect(y + height).toBeLessThan(bottom)
})

it('moves the figure of a line out of the way of the next one when that is finished, and not before', async () => {
  const figure = image().locator('.svg-layer text', { hasText: /^25/ })
  const place = async () => Math.round((await figure.boundingBox())!.x)
  await press('Measure', /^Length/)
  await drag([[30, 15], [30, 40]])
  await settled(lengths)
  const before = await place()
  await moveAlong([[32, 10]])
  await page.mouse.down()
  await moveAlong([[32, 30], [32, 50]])
  await image().getByText(/^40/).waitFor()
  expect(await place()).toBe(before)
  await page.mouse.up()
  await expect.poll(place).toBeLessThan(before)
})

it('scrolls, or draws another line, where a movement begins on an outline', async () => {
  await press('Draw', /^Freehand/)
  await drag(round([32, 32], 14, 360))
  const outline = await settled(region)
  await press('View', /^Scroll slices/)
  await drag([[46, 32], [46, 50]])
  await cell().getByText('Slice 1 /').waitFor({ state: 'detached' })
  await page.keyboard.press('Home')
  await expectState(outline)
  await press('Measure', /^Length/)
  await drag([[46, 32], [18, 32]])
  await image().getByText(/^2[78]\.\d mm$/).waitFor()
})

it('draws another line from the middle of one, which a click selects, and an arrow that ends at its head', async () => {
  await press('Measure', /^Length/)
  await drag([[15, 20], [45, 20]])
  await drag([[30, 20], [30, 50]])
  await expect.poll(async () => (await drawn()).texts.map((text) => Math.round(Number.parseFloat(text)))).toEqual([30, 30])
  // A slow click begins no third one.
  const before = await drawn()
  const [middle] = await placesOf([[20, 20]])
  await page.mouse.move(...middle!, { steps: 3 })
  await page.mouse.down()
  await pauseIn(page, APART_MS)
  await page.mouse.up()
  await moveAlong([[20, 20], [10, 50]])
  await expectState(before)
  await page.keyboard.press('Control+z')
  await page.keyboard.press('Control+z')
  await press('Note', /^Arrow \(/)
  await drag([[20, 20], [40, 35]])
  await page.keyboard.press('Enter')
  await expect.poll(async () => (await drawn()).lines[0]?.at(-1)?.map(Math.round)).toEqual([40, 35])
})

/** The figures on which something else lies. */
const hiddenFigures = () => image().evaluate((element) => {
  const seen = (each: Element) => each.textContent && each.checkVisibility({ checkOpacity: true })
  const above = [...element.parentElement!.querySelectorAll('span, [role=group]')].filter(seen).map((each) => each.getBoundingClientRect())
  const isCovered = (text: Element) => {
    const { left, right, top, bottom } = text.getBoundingClientRect()
    return above.some((other) => other.left < right && other.right > left && other.top < bottom && other.bottom > top)
  }
  return [...element.querySelectorAll('.svg-layer tspan')].filter((text) => text.textContent && isCovered(text)).map((text) => text.textContent)
})

it.each([
  ['Single viewport', 1280, 800], ['Two viewports side by side', 1280, 800], ['Four-up grid', 1280, 800], ['Four-up grid', 1024, 640], ['Three viewports side by side', 1024, 640],
])('shows figures whole: %s in a window of %i by %i', async (layout, width, height) => {
  await page.setViewportSize({ width, height })
  await page.getByRole('button', { name: layout }).click()
  // Beside the letters at the edges, and beside the texts in the upper and in the lower right corner.
  await press('Shapes', /^Rectangle/)
  // The first press is below the list of shapes, which closes then.
  for (const [x, y] of [[0.7, 0.7], [0.7, 0.45], [0.8, 0.15], [0.45, 0.2]] as const) {
    const box = (await image().boundingBox())!
    await page.mouse.move(box.x + x * box.width, box.y + y * box.height)
    await page.mouse.down()
    await page.mouse.move(box.x + (x + 0.08) * box.width, box.y + (y + 0.08) * box.height, { steps: 3 })
    await page.mouse.up()
    await pauseIn(page, APART_MS)
    await image().getByText(/^Mean/).waitFor()
    await expect.poll(hiddenFigures).toEqual([])
    await page.keyboard.press('Control+z')
  }
})

it('writes the value of a point beside the letter for that side', async () => {
  await page.setViewportSize({ width: 1280, height: 800 })
  await page.getByRole('button', { name: 'Single viewport' }).click()
  await press('Measure', /^Pixel probe/)
  const letter = (await cell().locator('[data-edge=bottom]').boundingBox())!
  await page.mouse.click(letter.x - 40, letter.y + letter.height / 2)
  await image().getByText(/^HU: \d/).waitFor()
  await expect.poll(hiddenFigures).toEqual([])
})
