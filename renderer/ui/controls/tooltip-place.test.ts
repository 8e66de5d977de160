/*
 * Checks where `tooltipPlace` puts a tooltip among made-up bars and panels, given as plain boxes
 * in pixels, so no page has to be laid out.
 */
import { expect, it } from 'vitest'
import { tooltipPlace, type Box } from './tooltip-place.ts'

const box = (left: number, top: number, width: number, height: number): Box => ({ left, top, right: left + width, bottom: top + height })
const PAGE = { width: 1000, height: 600 }
const TIP = { width: 100, height: 20 }

/** Buttons of 30 x 30 px in a bar or a panel at this place. */
const buttons = (left: number, top: number, columns: number, rows: number) =>
  Array.from({ length: columns * rows }, (_, at) => box(left + (at % columns) * 30, top + Math.floor(at / columns) * 30, 30, 30))

// Each row has a title, the buttons of one bar, the index of the button that has the tooltip,
// controls elsewhere and the expected corner. In the first row the button spans 560 to 590, so a
// tip 100 wide centred on it starts at 525, and 6 px below the bottom edge at 30 gives 36.
it.each([
  ['below a button of a row', buttons(500, 0, 5, 1), 2, [], [525, 36]],
  ['beside the second button of a column', buttons(0, 100, 1, 5), 1, [], [36, 135]],
  ['above a button at the foot', buttons(500, 570, 5, 1), 2, [], [525, 544]],
  ['below both rows of a bar', buttons(300, 0, 15, 2), 7, [], [475, 60]],
  ['beside a panel at the right edge, which fills the height', buttons(850, 0, 5, 20), 52, [], [748, 305]],
  ['within the page at a corner', buttons(0, 0, 3, 1), 0, [], [6, 36]],
  ['below another bar, to leave that in sight', buttons(0, 0, 33, 1), 15, [box(0, 30, 1000, 50)], [415, 80]],
  ['over another bar that is too high', buttons(0, 0, 33, 1), 15, [box(0, 30, 1000, 150)], [415, 36]],
  ['where it covers least if everything is full', [box(500, 300, 30, 30), box(0, 0, 1000, 290), box(0, 290, 490, 310), box(490, 340, 510, 260)], 0, [], [536, 305]],
] as const)('lies %s', (_, all, chosen, others, place) => {
  // Compares by identity, so the chosen button must be the same object as in the list.
  const neighbours = all.filter((each) => each !== all[chosen])
  const [x, y] = tooltipPlace({ tip: TIP, control: all[chosen]!, neighbours, others, page: PAGE })
  // It goes outwards in steps of a few pixels.
  expect(Math.hypot(x - place[0], y - place[1])).toBeLessThan(5)
})

it('covers not even a part of a pixel of buttons that are higher than its own', () => {
  const [, y] = tooltipPlace({ tip: TIP, control: box(530, 0.4, 30, 20), neighbours: [box(500, 0.4, 30, 30), box(560, 0.4, 30, 30)], others: [], page: PAGE })
  expect(y).toBe(34)
})
