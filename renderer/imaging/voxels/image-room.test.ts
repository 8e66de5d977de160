import { expect, it } from 'vitest'
import { raisedLimit } from './image-room.ts'

const GiB = 2 ** 30

it.each([
  ['there is room', 1, 0, 3, 8, 3],
  ['more is needed', 3, 1, 3, 16, 4.125],
  ['a small machine has no more to give', 3, 1, 3, 4, 3],
  ['a small machine gives no more than is needed', 0.5, 0.5, 0.5, 4, 1.125],
  ['a machine of 8 GiB gives its share', 6, 1, 3, 8, 5.2],
  ['the memory is not known', 9, 1, 3, undefined, 8],
  ['the limit is high already', 6, 1, 6, 4, 6],
])('where %s', (_, additional, cached, limit, memory, raised) => {
  expect(raisedLimit(additional * GiB, cached * GiB, limit * GiB, memory)).toBe(Math.floor(raised * GiB))
})
