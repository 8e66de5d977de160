import { expect, it } from 'vitest'
import { tooltipPlace, type Box } from './tooltip-place.ts'

const box = (left: number, top: number, width: number, height: number): Box => ({ left, top, right: left + width, bottom: top + height })
const PAGE = { width: 1000, height: 600 }
const TIP = { width: 100, height: 20 }

/** Buttons of 30 x 30 px in a bar or a panel at this place. */
const buttons = (left: number, top: number, columns: number, rows: number) =>
  Array.from({ length: columns * rows }, (_, at) => box(left + (at % columns) * 30, top + Math.floor(at / columns) * 30, 30, 30))

it.each([
  ['below a button of a row', 500, 0, 5, 1, 2, [525, 36]],
  ['beside the second button of a column', 0, 100, 1, 5, 1, [36, 135]],
  ['above a button at the foot', 500, 570, 5, 1, 2, [525, 544]],
  ['below both rows of a bar', 500, 0, 5, 2, 2, [525, 66]],
  ['beside a panel at the right edge, which fills the height', 850, 0, 5, 20, 52, [744, 305]],
  ['within the page at a corner', 0, 0, 3, 1, 0, [6, 36]],
])('lies %s', (_, left, top, columns, rows, chosen, place) => {
  const all = buttons(left, top, columns, rows)
  const holder = box(left, top, columns * 30, rows * 30)
  const around = [all[chosen]!, holder, box(0, 0, PAGE.width, PAGE.height)] as const
  const neighbours = all.filter((each) => each !== all[chosen])
  expect(tooltipPlace({ tip: TIP, around, neighbours, page: PAGE })).toEqual(place)
})

it('covers as little as it can where everything is full', () => {
  const neighbours = [box(0, 336, 1000, 264), box(0, 0, 1000, 290), box(0, 290, 490, 60), box(600, 290, 400, 60)]
  expect(tooltipPlace({ tip: TIP, around: [box(500, 300, 30, 30)], neighbours, page: PAGE })).toEqual([536, 305])
})
