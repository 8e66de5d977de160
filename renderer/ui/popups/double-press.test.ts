import { beforeEach, expect, it, vi } from 'vitest'
import { keepPresses } from './double-press.ts'

/** Stands for the window, where every event passes first. Whatever still arrives has reached the page. */
let page: EventTarget
let heard: string[]

beforeEach(() => {
  page = new EventTarget()
  heard = []
  vi.stubGlobal('addEventListener', page.addEventListener.bind(page))
})

function send(type: string, detail: number, timeStamp: number, clientX: number): void {
  const event = Object.defineProperties(new Event(type, { cancelable: true }), {
    detail: { value: detail }, timeStamp: { value: timeStamp }, clientX: { value: clientX }, clientY: { value: 0 },
  })
  const arrives = () => heard.push(type)
  // Listeners are called in the order in which they came.
  page.addEventListener(type, arrives)
  page.dispatchEvent(event)
  page.removeEventListener(type, arrives)
}

const DOWN = ['pointerdown', 'mousedown']
const UP = ['pointerup', 'mouseup', 'click']
const WHOLE = [...DOWN, ...UP]

/** `count` is the number that the browser gives to the press. */
function press(count: number, time: number, x = 100, types = WHOLE): string[] {
  heard = []
  for (const type of types) send(type, type.startsWith('pointer') ? 0 : count, time, x)
  return heard
}

it('keeps the second press from what lies below, whether that listens to the pointer or the mouse', () => {
  const closed = keepPresses()
  expect(press(1, 1000)).toEqual(WHOLE)
  closed()
  expect(press(2, 1200)).toEqual([])
  expect(press(1, 2000)).toEqual(WHOLE)
  expect(press(2, 2100)).toEqual(WHOLE)
})

it('keeps the rest of a press that has closed it by its beginning', () => {
  const closed = keepPresses()
  press(1, 1000, 100, ['pointerdown'])
  closed()
  expect(press(1, 1050, 100, ['mousedown', ...UP])).toEqual([])
})

it('lets the mouse through where the browser counts a press as a first one, such as on the next dialog', () => {
  const closed = keepPresses()
  press(1, 1000)
  closed()
  expect(press(1, 1100)).toEqual(expect.arrayContaining(['mousedown', 'mouseup', 'click']))
})

it('lets a press elsewhere through, and all presses after it was closed by a key or by itself', () => {
  const closedByPress = keepPresses()
  press(1, 1000)
  closedByPress()
  expect(press(0, 1050, 100, ['click'])).toEqual(['click'])
  // Where one draws, a press causes no events of the mouse.
  for (const time of [1100, 1200]) expect(press(0, time, 300, ['pointerdown', 'pointerup'])).toEqual(['pointerdown', 'pointerup'])
  expect(press(1, 2200, 300)).toEqual(WHOLE)
  expect(press(2, 2300, 300)).toEqual(WHOLE)
  press(1, 3000)
  keepPresses()()
  expect(press(2, 3100)).toEqual(WHOLE)
})
