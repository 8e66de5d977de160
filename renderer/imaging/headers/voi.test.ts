import { expect, test } from 'vitest'
import { rangeFromWindow, windowFromRange } from './voi.ts'

test.each([
  [{ wl: 40, ww: 80 }, { lower: 0, upper: 80 }],
  // Doses in Gy and uptakes are small numbers. In whole numbers these windows would have no width, or another centre.
  [{ wl: 0.53, ww: 1.06 }, { lower: 0, upper: 1.06 }],
  [{ wl: 2.5, ww: 5 }, { lower: 0, upper: 5 }],
])('the window %o spans %o', (window, range) => {
  expect(windowFromRange(range)).toEqual(window)
  expect(rangeFromWindow(window)).toEqual(range)
})
