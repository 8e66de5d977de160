import { expect, test } from 'vitest'
import { nextItem } from './menu.tsx'

const labels = ['Open folder', 'Open CD/DVD', 'Close study']

test.each([
  ['ArrowDown', 2, 0],
  ['ArrowUp', 0, 2],
  ['End', 0, 2],
  ['o', 0, 1],
  ['O', 1, 0],
  ['c', 2, 2],
  ['x', 0, undefined],
  [' ', 0, undefined],
  ['Enter', 0, undefined],
])('%j on item %i moves to %s', (key, from, to) => {
  expect(nextItem(key, labels, from)).toBe(to)
})
