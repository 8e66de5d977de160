import { expect, test } from 'vitest'
import { gridRectangles } from './grid-rectangles.ts'

test('columns are as wide as their widest cell, rows as high as their highest, and an empty cell is as large as the first', () => {
  const sizes = [{ width: 100, height: 60 }, undefined, { width: 120, height: 500 }, undefined]
  expect(gridRectangles(sizes, 2, 2)).toEqual({
    width: 2 * (120 + 4 + 100),
    height: 2 * (60 + 4 + 500),
    cells: [
      { left: 0, top: 0, width: 240, height: 120 },
      { left: 248, top: 0, width: 200, height: 120 },
      { left: 0, top: 128, width: 240, height: 1000 },
      { left: 248, top: 128, width: 200, height: 1000 },
    ],
  })
})

test('a picture of half the size leaves no gap between whole pixels', () => {
  const size = { width: 101, height: 51 }
  const { width, cells } = gridRectangles([size, size, size], 3, 0.5)
  expect(cells.map(({ left, width: own }) => [left, left + own])).toEqual([[0, 51], [53, 103], [105, 156]])
  expect(width).toBe(156)
})
