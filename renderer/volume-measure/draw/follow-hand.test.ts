import { beforeEach, expect, test, vi } from 'vitest'
import { areaOf } from '../../../workers/lesions/region.ts'
import { showDrawingsOn } from '../../imaging/index.ts'
import { redoDrawing, undoDrawing } from '../../tools/index.ts'
import { measuredCell } from '../../../tests/measured-cell.ts'
import { beginNewLesion } from '../cards/new-lesion.ts'
import { activateLesion, activeLesion, addLesion, changeLesion, chooseLesionMethod, NOTHING_DRAWN, removeLesion, type Hand, type Method } from '../../lesions/index.ts'
import { editLesion } from '../measured/edit-lesion.ts'
import { stackIn, type MeasuredCell } from '../measured/measured-cell.ts'
import { acceptGhosts, ghostOn } from './ghosts.ts'
import { followHand } from './follow-hand.ts'
import { penIn, takePen } from './pen.ts'

/** One px of the page is one pixel of the image on screen. */
let shown = '1.1'

vi.mock('./place.ts', async (load) => ({
  ...(await load<object>()),
  placeAt: (_: string, { clientX, clientY }: PointerEvent) =>
    ({ uid: shown, imageId: shown, at: [clientX, clientY], image: { rows: 200, columns: 200, pixelSpacing: [1, 1] } }),
}))
let isSpent = false
vi.mock('../../ui/index.ts', async (load) => ({ ...(await load<object>()), isPressSpent: () => isSpent }))
vi.mock('../../imaging/index.ts', async (load) => ({
  ...(await load<object>()),
  cellView: () => ({ imageIds: () => ['image'] }),
  stackView: () => ({ placeOfPixel: (x: number, y: number) => [x, y], range: () => undefined }),
  // The image has no edges here, so the lines between clicks are straight.
  imageValues: () => Promise.resolve(undefined),
}))

class Element extends EventTarget {
  /** The shape under the pointer. */
  takes: string | null = null
  classList = { toggle() {}, remove() {} }
  setPointerCapture() {}
  getBoundingClientRect = () => ({ left: 0, top: 0 })
  closest = () => (this.takes ? { getAttribute: () => this.takes } : null)
}

const page = new EventTarget()
vi.stubGlobal('window', page)
vi.stubGlobal('vexa', { volumeMeasure: { load: async () => ({ remember: true, results: [], notice: null }) } })
showDrawingsOn('image')

let cell: MeasuredCell
let element = new Element()
let time = 0
let stop = () => {}

beforeEach(() => {
  stop()
  cell = measuredCell(['1.1', '1.2', '1.3', '1.4', '1.5'].map((sopInstanceUID, at) => ({
    filePath: sopInstanceUID, sopInstanceUID, hasPixelData: true, rows: 200, columns: 200, pixelSpacing: [1, 1],
    imagePositionPatient: [0, 0, at], imageOrientationPatient: [1, 0, 0, 0, 1, 0],
  })))
  shown = '1.1'
  element = new Element()
  ;({ stop } = followHand(cell, element as unknown as HTMLElement, () => {}))
})

type Point = readonly [x: number, y: number]

function send(type: string, [clientX, clientY]: Point, more: object = {}): void {
  const event = new Event(`pointer${type}`, { cancelable: true })
  const fields = { clientX, clientY, button: 0, isPrimary: true, ctrlKey: false, metaKey: false, ...more }
  for (const [name, value] of Object.entries(fields)) Object.defineProperty(event, name, { value })
  Object.defineProperties(event, { timeStamp: { value: (time += 1000) }, getCoalescedEvents: { value: () => [event] } })
  element.dispatchEvent(event)
}

function drag(points: readonly Point[], more?: object): void {
  send('down', points[0]!, more)
  for (const point of points.slice(1)) send('move', point, more)
  send('up', points.at(-1)!, more)
}
const click = (point: Point, more?: object) => drag([point], more)
/** The second half of a double click. */
function clickAgain(point: Point): void {
  time -= 1900
  click(point)
}

const take = (hand: Partial<Hand>) => takePen(cell, { draws: cell.lesions.getState().hand.draws, ...hand })
const draws = () => penIn(cell)
const drawing = () => activeLesion(cell.lesions.getState()).drawing
const area = (image = shown) => Math.round(areaOf(drawing().regions.get(image) ?? { x: 0, y: 0, width: 0, height: 0, runs: [] }))

const square = (left: number, side: number): Point[] => [[left, 10], [left + side, 10], [left + side, 10 + side], [left, 10 + side]]

test('the pen adds, with Ctrl it takes, and each stroke is one step of undo', () => {
  take({ draws: 'outline', mode: 'pen' })
  drag(square(10, 40))
  drag(square(20, 10), { ctrlKey: true })
  expect(area()).toBe(1500)
  take({ pen: 'take' })
  drag(square(30, 10))
  expect(area()).toBe(1400)
  undoDrawing()
  undoDrawing()
  expect(area()).toBe(1600)
  undoDrawing()
  expect(drawing().regions.size).toBe(0)
  const again = [1600, 1500, 1400].map(() => {
    redoDrawing()
    return area()
  })
  expect(again).toEqual([1600, 1500, 1400])
  undoDrawing()
  expect(area()).toBe(1500)
})

test('other buttons, and an empty hand, draw nothing', () => {
  drag(square(10, 40))
  take({ draws: 'outline', mode: 'pen' })
  drag(square(10, 40), { button: 2 })
  expect(drawing().regions.size).toBe(0)
})

test('a brush stroke that is torn away counts, as one step, and paints on from slice to slice', () => {
  take({ draws: 'outline', mode: 'brush', brushMm: 10 })
  send('down', [20, 50])
  send('move', [60, 50])
  shown = '1.2'
  send('move', [100, 50])
  page.dispatchEvent(new Event('blur'))
  send('move', [180, 50])
  expect([area('1.1'), area('1.2')]).toEqual([479, 79])
  undoDrawing()
  expect(drawing().regions.size).toBe(0)
})

test.each(['pen', 'brush'] as const)('undo in the middle of a stroke of the %s takes back that stroke alone', (mode) => {
  take({ draws: 'outline', mode: 'pen' })
  drag(square(10, 40))
  take({ mode, brushMm: 10 })
  send('down', [100, 100])
  send('move', [150, 100])
  undoDrawing()
  send('move', [150, 150])
  send('up', [150, 150])
  expect(area()).toBe(1600)
  undoDrawing()
  expect(area()).toBe(0)
})

test.each([['before the pen', 0], ['while the pen draws', 2]])('a palm that comes %s leaves the stroke as it is, whenever it goes', (_, comes) => {
  take({ draws: 'outline', mode: 'pen' })
  const [palm, pen] = [{ pointerId: 1, pointerType: 'touch' }, { pointerId: 2, pointerType: 'pen' }]
  for (const end of ['cancel', 'up']) {
    for (const goes of [3, 5]) {
      const stroke = [['down', [10, 10]], ['move', [50, 10]], ['move', [50, 50]], ['move', [10, 50]], ['up', [10, 50]], ['move', [10, 50]]] as const
      for (const [at, [type, point]] of stroke.entries()) {
        if (at === comes) send('down', [150, 150], palm)
        if (at === comes) send('move', [160, 170], palm)
        if (at === goes) send(end, [160, 170], palm)
        send(type, point, pen)
      }
      expect(area()).toBe(1600)
      undoDrawing()
      expect(area()).toBe(0)
    }
  }
})

test.each([
  ['the pen', 'pen', 1600], ['the brush', 'brush', 1600], ['an edge snap, of which the earlier points stay', 'edgeSnap', 3200],
] as const)('two fingers zoom, and leave nothing of what the first of them has begun with %s', (_, mode, then) => {
  take({ draws: 'outline', mode: 'pen' })
  drag(square(10, 40))
  take({ mode, brushMm: 10 })
  if (mode === 'edgeSnap') for (const point of square(100, 40)) click(point)
  send('down', [70, 70])
  send('move', [75, 90])
  send('down', [150, 150], { isPrimary: false })
  for (const [x, y] of square(50, 60)) {
    send('move', [x, y])
    send('move', [x + 90, y], { isPrimary: false })
  }
  send('up', [150, 150], { isPrimary: false })
  send('up', [75, 90])
  if (mode === 'edgeSnap') click([100, 10])
  expect(area()).toBe(then)
})

test('a click that has only chosen the cell or closed a panel draws nothing, but a drag does', () => {
  take({ draws: 'a' })
  isSpent = true
  click([20, 20])
  isSpent = false
  drag([[50, 50], [90, 50]])
  expect(drawing().lines.a).toMatchObject({ from: [50, 50], to: [90, 50] })
  isSpent = true
  take({ draws: 'outline', mode: 'brush' })
  click([20, 20])
  expect(area()).toBe(0)
  take({ mode: 'pen' })
  drag(square(10, 40))
  isSpent = false
  expect(area()).toBe(1600)
})

test('undo between the clicks of an edge snap takes back the last of them', () => {
  take({ draws: 'outline', mode: 'edgeSnap' })
  for (const point of [...square(10, 40).slice(0, 3), [190, 190]] as const) click(point)
  undoDrawing()
  click([10, 50])
  click([10, 10])
  expect(area()).toBe(1600)
})

test('a click on another slice leads back to an edge snap that is open, unless that has only one point', () => {
  const goTo: MeasuredCell['goTo'] = (place) => {
    if ('imageId' in place) shown = place.imageId
    return Promise.resolve(true)
  }
  Object.assign(cell, { goTo })
  take({ draws: 'outline', mode: 'edgeSnap' })
  click([100, 100])
  shown = '1.2'
  for (const point of square(10, 40).slice(0, 3)) click(point)
  shown = '1.3'
  click([10, 50])
  expect(shown).toBe('1.2')
  for (const point of [[10, 50], [10, 10]] as const) click(point)
  expect([...drawing().regions.keys()]).toEqual(['1.2'])
  expect(area()).toBe(1600)
})

test.each([
  ['on the first point', () => click([12, 11])],
  ['twice', () => {
    click([10, 50])
    clickAgain([10, 50])
  }],
  ['twice on the first point', () => {
    click([12, 11])
    clickAgain([12, 11])
  }],
])('an edge snap closes with a click %s', (_, close) => {
  take({ draws: 'outline', mode: 'edgeSnap' })
  for (const point of square(10, 40).slice(0, 3)) click(point)
  click([10, 50])
  expect(area()).toBe(0)
  close()
  expect(area()).toBe(1600)
  for (const point of [...square(100, 40), [100, 10]] as const) click(point)
  expect(area()).toBe(3200)
})

test('an edge snap around a small lesion closes only after three points', () => {
  take({ draws: 'outline', mode: 'edgeSnap' })
  for (const point of square(10, 8)) click(point)
  expect(area()).toBeGreaterThan(30)
})

test('a line goes from press to release or from click to click, then comes the other one, and then the hand is empty', () => {
  take({ draws: 'a' })
  drag([[10, 10], [45, 10]])
  element.takes = 'a-to'
  drag([[45, 10], [48, 10], [50, 10]])
  element.takes = null
  expect(draws()).toBe('b')
  cell.lesions.setState((state) => addLesion(state, 'another'))
  expect(draws()).toBeNull()
  cell.lesions.setState((state) => removeLesion(state, 'another'))
  take({ draws: 'b' })
  click([30, 5])
  expect(drawing().lines.b).toBeUndefined()
  send('move', [30, 20])
  click([30, 25])
  expect(drawing().lines).toEqual({ a: { image: '1.1', from: [10, 10], to: [50, 10] }, b: { image: '1.1', from: [30, 5], to: [30, 25] } })
  expect(draws()).toBeNull()
  element.takes = 'a-to'
  drag([[50, 10], [70, 15], [90, 20]])
  expect(drawing().lines.a).toMatchObject({ from: [10, 10], to: [90, 20] })
  undoDrawing()
  expect(drawing().lines.a).toMatchObject({ to: [50, 10] })
  element.takes = 'a-line'
  drag([[30, 10], [35, 15], [40, 30]])
  expect(drawing().lines.a).toMatchObject({ from: [20, 30], to: [60, 30] })
})

test.each([[12, 'draws the other one'], [40, 'moves it']])('at the end of a diameter of %i px, the pen %s', (length) => {
  take({ draws: 'a' })
  drag([[10, 10], [10 + length, 10]])
  element.takes = 'a-to'
  drag([[10 + length, 10], [12 + length, 15], [12 + length, 20]])
  const isMoved = length === 40
  expect(drawing().lines).toMatchObject({ a: { to: isMoved ? [12 + length, 20] : [10 + length, 10] }, ...(!isMoved && { b: { from: [10 + length, 10] } }) })
})

test('the pen stays in hand for the next lesion that is outlined slice by slice, where it adds again, and for no other', () => {
  const { activeId } = cell.lesions.getState()
  cell.lesions.setState((state) => changeLesion(state, activeId, (lesion) => chooseLesionMethod(lesion, 'slice')))
  take({ draws: 'outline', mode: 'pen' })
  drag(square(10, 40))
  take({ draws: 'outline', pen: 'take' })
  beginNewLesion(cell, 'slice')
  expect(draws()).toBe('outline')
  drag(square(10, 10))
  expect(area()).toBe(100)
  cell.lesions.setState((state) => activateLesion(state, activeId))
  expect(area()).toBe(1600)
  expect(draws()).toBe('outline')
  beginNewLesion(cell, 'auto')
  expect(draws()).toBeNull()
  // The one that is still empty is taken.
  beginNewLesion(cell, 'slice')
  expect(cell.lesions.getState().lesions.map(({ method }) => method)).toEqual(['slice', 'slice', 'slice'])
})

test('the method follows what undo brings back', () => {
  beginNewLesion(cell, 'slice')
  take({ draws: 'outline', mode: 'pen' })
  drag(square(10, 40))
  editLesion(cell, activeLesion(cell.lesions.getState()).id, () => NOTHING_DRAWN)
  beginNewLesion(cell, 'abc')
  take({ draws: 'a' })
  drag([[10, 10], [50, 10]])
  const method = () => activeLesion(cell.lesions.getState()).method
  const steps = [undoDrawing, undoDrawing, redoDrawing, redoDrawing].map((step) => {
    step()
    return method()
  })
  expect(steps).toEqual(['abc', 'slice', 'slice', 'abc'])
})

test('an outline is drawn on no other lesion than the one it was begun for, nor while that is measured by diameters', () => {
  const { activeId } = cell.lesions.getState()
  const choose = (method: Method | null) => cell.lesions.setState((state) => changeLesion(state, activeId, (lesion) => chooseLesionMethod(lesion, method)))
  choose('auto')
  take({ draws: 'outline', mode: 'brush' })
  choose('slice')
  expect(draws()).toBe('outline')
  choose(null)
  expect(draws()).toBeNull()
  cell.lesions.setState((state) => addLesion(state, 'another'))
  take({ draws: 'outline', mode: 'pen' })
  cell.lesions.setState((state) => removeLesion(state, 'another'))
  expect(draws()).toBeNull()
})

test('an outline drawn while slices are being filled in stays as it was drawn', async () => {
  take({ draws: 'outline', mode: 'pen' })
  drag(square(10, 40))
  shown = '1.5'
  drag(square(10, 40))
  const accepting = acceptGhosts(cell, cell.lesions.getState().activeId)
  shown = '1.3'
  drag(square(10, 10))
  await accepting
  expect(['1.2', '1.3', '1.4'].map(area)).toEqual([1600, 100, 1600])
})

test('no slices are filled in towards an outline that the user has taken back meanwhile', async () => {
  take({ draws: 'outline', mode: 'pen' })
  drag(square(10, 40))
  shown = '1.5'
  drag(square(10, 40))
  const accepting = acceptGhosts(cell, cell.lesions.getState().activeId)
  undoDrawing()
  await accepting
  expect([...drawing().regions.keys()]).toEqual(['1.1'])
})

test('a click on a slice that was filled in accepts it; the pen draws anew there, and the brush corrects it', async () => {
  take({ draws: 'outline', mode: 'pen' })
  drag(square(10, 40))
  shown = '1.5'
  drag(square(10, 40))
  const ghosts = () => ['1.2', '1.3', '1.4'].filter((uid) => ghostOn({ drawing: drawing(), interpolates: true }, stackIn(cell), uid))
  expect(ghosts()).toEqual([])
  const { lesions: [lesion] } = cell.lesions.getState()
  await acceptGhosts(cell, lesion!.id)
  expect([...drawing().regions.keys()].toSorted()).toEqual(['1.1', '1.2', '1.3', '1.4', '1.5'])
  undoDrawing()
  expect(ghosts()).toEqual(['1.2', '1.3', '1.4'])

  element.takes = 'ghost'
  shown = '1.3'
  take({ mode: 'brush', brushMm: 10 })
  drag([[50, 30], [60, 30]])
  // The square, ten pixels of the stroke's length and its round end.
  expect(Math.abs(area() - (1600 + 100 + 39))).toBeLessThan(10)
  undoDrawing()
  // The same from beside it.
  element.takes = null
  drag([[60, 30], [50, 30]])
  expect(Math.abs(area() - (1600 + 100 + 39))).toBeLessThan(10)
  undoDrawing()
  // Nothing can be taken from an estimate.
  for (const mode of ['pen', 'brush'] as const) {
    take({ mode })
    drag(square(10, 10), { ctrlKey: true })
    expect(area()).toBe(0)
  }

  element.takes = 'ghost'
  for (const mode of ['edgeSnap', 'brush', 'pen'] as const) {
    take({ mode })
    click([20, 20])
    expect(area()).toBe(1600)
    undoDrawing()
  }
  // Whoever moves while he clicks begins an outline.
  take({ mode: 'edgeSnap' })
  for (const corner of square(10, 20)) drag([corner, [corner[0] + 9, corner[1]]])
  click([10, 10])
  expect(area()).toBe(400)
  take({ mode: 'pen' })
  shown = '1.2'
  drag(square(10, 10))
  expect(area()).toBe(100)
})
