import { expect, it } from 'vitest'
import { placesToTry } from './loaded-slices.ts'
import { indexAfterChange } from './stack-images.ts'

it.each([
  ['at its new place', ['a', 'b', 'c'], ['x', 'a', 'b', 'c'], 1, 2],
  ['or where its neighbour is, once it has gone', ['a', 'b', 'c'], ['a', 'x', 'c'], 1, 2],
  ['or at the start of another series', ['a', 'b'], ['x', 'y'], 1, 0],
])('keeps the image on screen %s', (_, before, after, index, expected) => {
  expect(indexAfterChange(before, after, index)).toBe(expected)
})

it.each([
  ['forwards', 2, 5, [5, 6, 7, 4, 3]],
  ['backwards', 5, 2, [2, 1, 0, 3, 4]],
  ['at first', -1, 0, [0, 1, 2, 3, 4, 5, 6, 7]],
])('looks further on in the direction of the move before it turns back: %s', (_, from, to, places) => {
  expect(placesToTry(from, to, 8)).toEqual(places)
})
