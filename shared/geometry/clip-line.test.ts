import { expect, it } from 'vitest'
import { clipLine, ENDLESS, type Line } from './clip-line.ts'

it.each<[string, Line, Line | undefined]>([
  ['one that crosses the cell', [[-50, 20], [150, 20]], [[0, 20], [100, 20]]],
  ['one from corner to corner', [[-10, -10], [90, 90]], [[0, 0], [60, 60]]],
  ['one within', [[10, 10], [20, 30]], [[10, 10], [20, 30]]],
  ['one along the edge', [[-5, 60], [200, 60]], [[0, 60], [100, 60]]],
  ['one beside it', [[-5, 61], [200, 61]], undefined],
  ['one past a corner', [[-20, 10], [10, -20]], undefined],
])('clips %s', (_, line, expected) => {
  expect(clipLine(line, 100, 60)).toEqual(expected)
})

it('goes on to the edges where the line has no ends', () => {
  expect(clipLine([[10, 10], [11, 10]], 100, 60, ENDLESS)).toEqual([[0, 10], [100, 10]])
  expect(clipLine([[10, 70], [11, 70]], 100, 60, ENDLESS)).toBeUndefined()
})
