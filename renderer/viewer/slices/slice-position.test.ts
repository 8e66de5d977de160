import { expect, test } from 'vitest'
import { sliceFromKey, sliceFromTrackFraction, thumbMetrics } from './slice-position.ts'

test.each([
  { index: 1, total: 2, thumb: 0.5, top: 0 },
  { index: 2, total: 2, thumb: 0.5, top: 0.5 },
  { index: 1, total: 10.9, thumb: 0.1, top: 0 },
  { index: 40, total: 40, thumb: 0.06, top: 0.94 },
  { index: 99, total: 40, thumb: 0.06, top: 0.94 },
])('the thumb of slice $index of $total', ({ index, total, thumb, top }) => {
  const metrics = thumbMetrics(index, total, 100)
  expect(metrics.thumbFraction).toBeCloseTo(thumb)
  expect(metrics.topFraction).toBeCloseTo(top)
  expect(metrics.thumbPx).toBeCloseTo(thumb * 100)
})

test.each([
  [0.5, 2, 2],
  [-1, 40, 1],
  [7, 40, 40],
  [NaN, 40, 1],
  [0.5, 1, 1],
])('the place %s of the track of %s slices is slice %s', (fraction, total, slice) => {
  expect(sliceFromTrackFraction(fraction, total)).toBe(slice)
})

test.each([
  ['ArrowUp', 1, 1],
  ['ArrowDown', 5, 6],
  ['PageDown', 35, 40],
  ['PageUp', 35, 25],
  ['Home', 35, 1],
  ['End', 35, 40],
  ['ArrowLeft', 35, undefined],
  ['a', 35, undefined],
])('%s on slice %s of 40 asks for %s', (key, index, slice) => {
  expect(sliceFromKey(key, index, 40)).toBe(slice)
})

test('sideways arrows step where they are allowed', () => {
  expect(sliceFromKey('ArrowLeft', 35, 40, { horizontal: true })).toBe(34)
})
