import { expect, it } from 'vitest'
import { shrinkToSquare } from './thumbnail.ts'

/** The value of each pixel tells its column and row: 12.03 is column 12, row 3. */
const raster = (columns: number, rows: number, aspect = 1) => ({
  columns,
  rows,
  aspect,
  components: 1,
  pixels: Array.from({ length: columns * rows }, (_, at) => (at % columns) + Math.floor(at / columns) / 100),
})

it.each([
  ['the middle of a wide image', raster(8, 4), 4, 2, 5.03],
  ['the middle of a tall image', raster(2, 6), 2, 0.02, 1.03],
  ['pixels twice as high as wide', raster(8, 4, 2), 8, 0, 7.03],
  ['a small image, enlarged', raster(2, 2), 4, 0, 1.01],
] as const)('shows %s', (_, image, side, first, last) => {
  const square = shrinkToSquare(image, side)
  expect(square).toHaveLength(side * side)
  expect(square[0]).toBeCloseTo(first, 4)
  expect(square.at(-1)).toBeCloseTo(last, 4)
})

it('keeps colours apart', () => {
  const pixels = [10, 20, 30, 30, 40, 50, 10, 20, 30, 30, 40, 50]
  expect([...shrinkToSquare({ pixels, columns: 2, rows: 2, components: 3, aspect: 1 }, 1)]).toEqual([20, 30, 40])
})
