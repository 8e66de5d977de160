import { expect, test } from 'vitest'
import { windowKindOf } from './window-kind.ts'

test.each([
  ['', 'main'],
  ['#/', 'main'],
  ['#mpr', 'mpr'],
  ['#/MPR?x=1', 'mpr'],
  ['#/volume3d', 'volume3d'],
  ['#/volume3d/', 'main'],
  ['#/curved-mpr', 'curvedMpr'],
  ['#curvedMpr', 'main'],
  ['#/segmentation', 'segmentation'],
  ['#/constructor', 'main'],
])('%s is a window of kind %s', (fragment, kind) => {
  expect(windowKindOf(fragment)).toBe(kind)
})
