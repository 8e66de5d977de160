/*
 * Checks how the box is resized, moved and kept inside the image, and which handle a press takes.
 */
import { expect, test } from 'vitest'
import { clampBox, handlePoint, moveBox, nearestHandle, resizeBox } from './box-edit.ts'

const BOX = { x0: 20, y0: 30, x1: 60, y1: 50 }
const SIZE = { columns: 100, rows: 80 }

// A box keeps at least 4 pixels: dragging the west side to 59 stops at 60 − 4 = 56, and a box
// pushed out on the left ends as 0 to 4.
test.each([
  ['a corner', resizeBox(BOX, 'nw', [10, 12]), { x0: 10, y0: 12, x1: 60, y1: 50 }],
  ['a side', resizeBox(BOX, 'e', [90, 0]), { ...BOX, x1: 90 }],
  ['not nearer than this', resizeBox(BOX, 'w', [59, 0]), { ...BOX, x0: 56 }],
  ['past the opposite side', resizeBox(BOX, 'w', [75, 0]), { ...BOX, x0: 60, x1: 75 }],
  ['out of the image', resizeBox(BOX, 'se', [130, 90]), { ...BOX, x1: 100, y1: 80 }],
  ['moved', moveBox(BOX, [5, -10]), { x0: 25, y0: 20, x1: 65, y1: 40 }],
  ['moved against the edge', moveBox(BOX, [-40, 0]), { ...BOX, x0: 0, x1: 20 }],
  ['moved past it', moveBox(BOX, [-90, 0]), { ...BOX, x0: 0, x1: 4 }],
])('%s', (_, changed, expected) => {
  expect(clampBox(changed, SIZE)).toEqual(expected)
})

test('handles stand at the corners and in the middle of the sides', () => {
  expect([handlePoint(BOX, 'nw'), handlePoint(BOX, 's')]).toEqual([[20, 30], [40, 50]])
})

test.each([
  ['the centre of a corner', [20, 30], 'nw'],
  ['just beside it, towards the side', [21, 33], 'nw'],
  ['the middle of a side', [20, 39], 'w'],
  ['outside of the box', [65, 52], 'se'],
] as const)('a press takes the nearest handle: %s', (_, place, handle) => {
  // Distances are compared after dividing by 3, so [21, 33] lies about 1.05 from the corner and
  // 2.4 from the middle of the west side.
  expect(nearestHandle(BOX, place, ([x, y]) => [x / 3, y / 3])).toBe(handle)
})
