import { expect, it } from 'vitest'
import { i18n } from '../../ui/index.ts'
import { nextReadingEstimate, type ReadingEstimate } from './reading-estimate.ts'
import { timeLeftText } from './time-left.ts'

/**
 * Feeds the estimate with the number of files, out of a thousand, that had been read after so many seconds. Answers its
 * last value.
 */
function secondsLeft(...samples: readonly (readonly [second: number, loaded: number])[]): number | undefined {
  let estimate: ReadingEstimate | undefined
  for (const [second, loaded] of samples) estimate = nextReadingEstimate(estimate, { atMs: second * 1000, loaded, total: 1000 })
  return estimate?.secondsLeft
}

it.each([
  ['too early', [[0, 0], [4, 40]], undefined],
  ['too few files', [[0, 0], [20, 2]], undefined],
  ['steady', [[0, 0], [4, 40], [8, 80]], 92],
  ['stalled', [[0, 0], [8, 80], [24, 80]], undefined],
  ['going on after a stall', [[0, 0], [8, 80], [24, 80], [40, 400]], 60],
  ['counting from the start again', [[0, 0], [4, 1000], [5, 0], [10, 50]], 95],
  ['done', [[0, 0], [8, 1000]], undefined],
] as const)('%s', (_, samples, seconds) => {
  expect(secondsLeft(...samples)?.toFixed()).toBe(seconds?.toFixed())
})

it('follows a drive that slows down', () => {
  const before = secondsLeft([0, 0], [8, 400])!
  const after = secondsLeft([0, 0], [8, 400], [12, 410])!
  expect(after).toBeGreaterThan(before)
  expect(after).toBeLessThan((590 / 10) * 4)
})

it.each([
  [2.4, undefined],
  [47.4, 'About 45 s left'],
  [100, 'About 1 min 40 s left'],
  [130, 'About 2 min left'],
  [599, 'About 10 min left'],
  [601, 'More than 10 min left'],
])('%d seconds', (seconds, text) => {
  expect(timeLeftText(seconds, i18n.t)).toBe(text)
})
