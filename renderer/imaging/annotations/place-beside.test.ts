import { expect, it } from 'vitest'
import { placeBeside, placeNear, type Box } from './place-beside.ts'

const ROOM: Box = { x: 0, y: 0, width: 200, height: 100 }
const TEXT = { width: 40, height: 20 }
const box = (x: number, y: number, width = 20, height = 10): Box => ({ x, y, width, height })

it.each<readonly [where: string, shape: Box, texts: readonly Box[], covers: readonly Box[], x: number, y: number]>([
  ['on the right', box(50, 40), [], [], 78, 35],
  ['on the left at the right edge', box(170, 40), [], [], 122, 35],
  ['within the room at its upper edge', box(50, 0), [], [], 78, 0],
  ['on the left of what is taken', box(50, 40), [box(80, 30)], [], 2, 35],
  ['below where both sides are taken', box(60, 20), [box(90, 20), box(20, 20)], [], 50, 38],
  ['a little lower where a letter covers the first line on all sides', box(60, 40), [], [box(88, 28), box(20, 40), box(60, 60), box(60, 20)], 80, 38],
  ['on another text rather than under what covers it', box(60, 40), [ROOM], [box(88, 28, 112, 72)], 12, 35],
  ['inside a shape that fills the room', box(0, 0, 200, 100), [], [], 80, 40],
  ['clear of a letter inside such a shape', box(0, 0, 200, 100), [], [box(95, 45)], 80, 25],
])('a text stands %s', (_, around, texts, covers, x, y) => {
  expect(placeBeside(around, TEXT, [ROOM], { covers, texts })).toEqual({ x, y, ...TEXT })
})

it.each<readonly [what: string, place: Box, covers: readonly Box[], x: number, y: number]>([
  ['stays where it can be read', box(30, 30, 40, 20), [], 30, 30],
  ['comes back into the room', box(-10, 90, 40, 20), [], 0, 80],
  ['moves off a letter by the shortest way', box(30, 30, 40, 20), [box(60, 20, 20, 60)], 20, 30],
])('a text that was put somewhere %s', (_, place, covers, x, y) => {
  expect(placeNear(place, ROOM, covers)).toEqual({ ...TEXT, x, y })
})

it('a text that would be hidden wherever it stands has no place', () => {
  expect([placeBeside(box(60, 40), TEXT, [ROOM], { covers: [box(30, 0, 140, 100)], texts: [] }), placeNear(box(60, 40, 40, 20), ROOM, [ROOM])]).toEqual([undefined, undefined])
})
