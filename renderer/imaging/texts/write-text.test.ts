import { expect, test } from 'vitest'
import type { Line } from '#shared/geometry/clip-line.ts'
import { drawnWay } from './write-text.ts'

const TEXT = { x: 100, y: 100, width: 60, height: 14 }

test.each<readonly [string, Line, Line]>([
  ['beside the first digit', [[100, 107], [60, 107]], [[96, 107], [60, 107]]],
  ['above the text, where its letters leave room', [[130, 100], [130, 60]], [[130, 100], [130, 60]]],
  ['that is short, of which half is left', [[160, 107], [164, 107]], [[162, 107], [164, 107]]],
  ['of no length', [[160, 107], [160, 107]], [[160, 107], [160, 107]]],
])('a line %s does not read as a minus sign', (_, way, drawn) => {
  expect(drawnWay(way, TEXT, 10)).toEqual(drawn)
})
