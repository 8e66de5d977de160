import { expect, test } from 'vitest'
import { displayedGrey } from './displayed-grey.ts'

const linear = { range: { lower: 0, upper: 80 }, invert: false, isLinear: true }

test.each([
  ['in the middle', 40, linear, 128],
  ['inverted', 40, { ...linear, invert: true }, 127],
  ['above the window', 999, linear, 255],
  ['a window without width, at its level', 40, { ...linear, range: { lower: 40, upper: 40 } }, 255],
  ['a window without width, below', 39, { ...linear, range: { lower: 40, upper: 40 } }, 0],
  ['a sigmoid', 40, { ...linear, isLinear: false }, null],
  ['no window yet', 40, { ...linear, range: undefined }, null],
])('the grey shown for a value %s', (_, value, mapping, grey) => {
  expect(displayedGrey(value, mapping)).toBe(grey)
})
