import { expect, test } from 'vitest'
import { numberRanges } from './number-ranges.ts'

test.each([
  [[7], '7'],
  [[7, 20, 21, 22, 24], '7, 20–22, 24'],
])('%j are written as %s', (numbers, text) => {
  expect(numberRanges(numbers)).toBe(text)
})
