import { expect, test } from 'vitest'
import { createHistogram } from './histogram.ts'

function histogramOf(...runs: readonly (readonly number[])[]) {
  const histogram = createHistogram()
  for (const run of runs) histogram.add(run)
  return histogram.finish()
}
const range = (count: number) => Array.from({ length: count }, (_, index) => index)

test('the least value stands in the first bin, the greatest in the last', () => {
  const { bins, ...about } = histogramOf([5, NaN, 69], [37, Infinity])
  expect(about).toEqual({ count: 3, min: 5, max: 69, mean: 37, isSampled: false })
  expect(bins).toHaveLength(64)
  expect(bins.flatMap((count, bin) => (count ? [bin] : []))).toEqual([0, 32, 63])
})

test.each([
  ['nothing', [], { count: 0, min: 0, max: 0, mean: 0, bins: [], isSampled: false }],
  ['one value all over', [7, 7, 7], { count: 3, min: 7, max: 7, mean: 7, bins: [3], isSampled: false }],
])('%s', (_, values, expected) => {
  expect(histogramOf(values)).toEqual(expected)
})

test('of very many values all count, and evenly chosen ones are in the bins', () => {
  const { bins, ...about } = histogramOf(range(500_000), range(500_000))
  expect(about).toEqual({ count: 1_000_000, min: 0, max: 499_999, mean: 249_999.5, isSampled: true })
  const kept = bins.reduce((sum, count) => sum + count)
  expect(kept).toBe(125_000)
  for (const count of bins) expect(Math.abs(count - kept / 64)).toBeLessThan(3)
})
