import { expect, it } from 'vitest'
import { placeBeside, type Box } from './place-beside.ts'

const ROOM: Box = { x: 0, y: 0, width: 200, height: 100 }
const TEXT = { width: 40, height: 20 }
const shape = (x: number, y: number, width = 20, height = 10): Box => ({ x, y, width, height })

it.each<readonly [where: string, shape: Box, taken: readonly Box[], x: number, y: number]>([
  ['on the right', shape(50, 40), [], 78, 35],
  ['on the left at the right edge', shape(170, 40), [], 122, 35],
  ['within the room at its upper edge', shape(50, 0), [], 78, 0],
  ['on the left of what is taken', shape(50, 40), [shape(80, 30)], 2, 35],
  ['below where both sides are taken', shape(60, 20), [shape(90, 20), shape(20, 20)], 50, 38],
  ['over others rather than far away', shape(60, 40), [ROOM], 88, 35],
  ['inside a shape that fills the room', shape(0, 0, 200, 100), [], 80, 40],
])('a text stands %s', (_, around, taken, x, y) => {
  expect(placeBeside(around, TEXT, ROOM, taken)).toEqual({ x, y, ...TEXT })
})
