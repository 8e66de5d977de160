import { expect, it } from 'vitest'
import { indexAfterChange } from './stack-images.ts'

it.each([
  ['at its new place', ['a', 'b', 'c'], ['x', 'a', 'b', 'c'], 1, 2],
  ['or where its neighbour is, once it has gone', ['a', 'b', 'c'], ['a', 'x', 'c'], 1, 2],
  ['or at the start of another series', ['a', 'b'], ['x', 'y'], 1, 0],
])('keeps the image on screen %s', (_, before, after, index, expected) => {
  expect(indexAfterChange(before, after, index)).toBe(expected)
})
