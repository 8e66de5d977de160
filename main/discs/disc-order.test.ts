import { expect, test } from 'vitest'
import { filesAround } from './disc-order.ts'

const files = Array.from({ length: 100 }, (_, index) => String(index))
const range = (from: number, to: number) => files.slice(from, to + 1)

test.each([
  ['at the start', 0, -1, range(0, 20)],
  ['after a jump', 50, 3, [...range(50, 70), ...range(30, 49)]],
  ['scrolling on', 51, 50, [...range(51, 71), ...range(31, 50)]],
  ['scrolling back', 49, 50, [...range(29, 49).toReversed(), ...range(50, 69)]],
  ['at the end', 99, -1, ['99', ...range(79, 98)]],
])('%s, reading goes on with the images that the user comes to next', (_, index, before, expected) => {
  expect(filesAround(files, index, before)).toEqual(expected)
})
