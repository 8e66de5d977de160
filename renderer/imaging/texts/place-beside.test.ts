import { expect, it } from 'vitest'
import type { Box } from '#shared/geometry/box.ts'
import type { Point } from '#shared/geometry/view-place.ts'
import { lineAround, lineThrough } from './drawn-lines.ts'
import { placeNear } from './free-places.ts'
import { placeAnywhere, placeBeside } from './place-beside.ts'

const ROOM: Box = { x: 0, y: 0, width: 200, height: 100 }
const TEXT = { width: 40, height: 20 }
const box = (x: number, y: number, width = 20, height = 10): Box => ({ x, y, width, height })
const rectangle = ({ x, y, width, height }: Box) => lineAround([[x, y], [x + width, y], [x + width, y + height], [x, y + height]]).lines
const NOTHING = { covers: [], texts: [], ways: [], drawings: [], regions: [] }

it.each<readonly [where: string, shape: Box, texts: readonly Box[], covers: readonly Box[], x: number, y: number]>([
  ['on the right', box(50, 40), [], [], 78, 35],
  ['on the left at the right edge', box(170, 40), [], [], 122, 35],
  ['within the room at its upper edge', box(50, 0), [], [], 78, 0],
  ['on the left of what is taken', box(50, 40), [box(80, 30)], [], 2, 35],
  ['below where both sides are taken', box(60, 20), [box(90, 20), box(20, 20)], [], 50, 38],
])('a text stands %s', (_, around, texts, covers, x, y) => {
  expect(placeBeside({ lines: rectangle(around) }, TEXT, [ROOM], { ...NOTHING, covers, texts })).toEqual({ x, y, ...TEXT })
})

it.each<readonly [what: string, own: Point[], other: Point[], x: number, y: number]>([
  ['keeps off the line beside it', [[80, 20], [80, 80]], [[100, 20], [100, 80]], 32, 40],
  ['stays where nothing else is near', [[80, 20], [80, 80]], [[180, 20], [180, 80]], 88, 40],
])('a text %s', (_, own, other, x, y) => {
  expect(placeBeside({ lines: lineThrough(own).lines }, TEXT, [ROOM], { ...NOTHING, drawings: [lineThrough(other).lines] })).toEqual({ x, y, ...TEXT })
})

it.each<readonly [where: string, shape: Box, texts: readonly Box[], covers: readonly Box[], x: number, y: number]>([
  ['on another text rather than under what covers it', box(60, 40), [ROOM], [box(88, 28, 112, 72)], 12, 35],
  ['inside a shape that fills the room', box(0, 0, 200, 100), [], [], 80, 0],
])('a text without a good place stands %s', (_, around, texts, covers, x, y) => {
  expect(placeAnywhere({ lines: rectangle(around) }, TEXT, [ROOM], { ...NOTHING, covers, texts })).toEqual({ x, y, ...TEXT })
})

it.each<readonly [what: string, place: Box, covers: readonly Box[], x: number, y: number]>([
  ['stays where it can be read', box(30, 30, 40, 20), [], 30, 30],
  ['comes back into the room', box(-10, 90, 40, 20), [], 0, 80],
  ['moves off a letter by the shortest way', box(30, 30, 40, 20), [box(60, 20, 20, 60)], 20, 30],
])('a text that was put somewhere %s', (_, place, covers, x, y) => {
  expect(placeNear(place, ROOM, covers)).toEqual({ ...TEXT, x, y })
})

it('a text that would be hidden wherever it stands has no place', () => {
  const owner = { lines: rectangle(box(60, 40)) }
  expect(placeAnywhere(owner, TEXT, [ROOM], { ...NOTHING, covers: [box(30, 0, 140, 100)] })).toBeUndefined()
  expect(placeNear(box(60, 40, 40, 20), ROOM, [ROOM])).toBeUndefined()
})
