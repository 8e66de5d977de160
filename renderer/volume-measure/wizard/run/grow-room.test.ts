import { expect, test } from 'vitest'
import { growRoomOf } from './grow-room.ts'

const STACK = { columns: 100, rows: 80, slices: 30, pixelSpacing: [0.5, 0.5], spacingMm: 5 } as const

test.each([
  ['as deep as it is wide, to both sides', { x0: 10.4, y0: 20, x1: 50.4, y1: 40 }, 10, { corner: [10, 20, 6], size: [41, 20, 9] }],
  ['drawn the other way', { x0: 50.4, y0: 40, x1: 10.4, y1: 20 }, 10, { corner: [10, 20, 6], size: [41, 20, 9] }],
  ['no further than the images go', { x0: -5, y0: 60, x1: 120, y1: 90 }, 2, { corner: [0, 60, 0], size: [100, 20, 16] }],
  ['beside the image', { x0: 120, y0: 10, x1: 150, y1: 20 }, 2, { corner: [100, 10, 0], size: [0, 10, 6] }],
])('%s', (_, box, seedSlice, expected) => {
  expect(growRoomOf(box, seedSlice, STACK)).toEqual(expected)
})
