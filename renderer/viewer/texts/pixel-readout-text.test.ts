import { expect, test } from 'vitest'
import { displayedGrey, formatReadout, type PixelSample } from './pixel-readout-text.ts'

const labels = { raw: 'Raw', display: 'Display' }
const ct: PixelSample = { value: 40, unit: 'HU', x: 12, y: 7, grey: { stored: 1064, displayed: 153 } }

test.each<[string, PixelSample, string, string]>([
  ['Hounsfield units are whole', ct, 'en', 'HU: 40 (12, 7)\nRaw 1064 · Display 153'],
  ['no negative zero', { ...ct, value: -0.3, grey: undefined }, 'en', 'HU: 0 (12, 7)'],
  ['halves go away from zero', { ...ct, value: -2.5, grey: undefined }, 'en', 'HU: -3 (12, 7)'],
  ['the Turkish comma', { ...ct, value: 1234.56, unit: 'SUV', grey: undefined }, 'tr-TR', '1234,6 SUV (12, 7)'],
  ['"raw" is no unit', { ...ct, value: 5, unit: 'Raw', grey: undefined }, 'en', '5.0 (12, 7)'],
  ['a curved window has no grey', { ...ct, grey: { stored: 1064, displayed: null } }, 'en', 'HU: 40 (12, 7)\nRaw 1064 · Display —'],
  ['ultrasound in mm', { value: 9, unit: '', x: 20, y: 4.05, coordinateUnit: 'mm' }, 'en', '9.0 (20.0 × 4.1 mm)'],
])('%s', (_, sample, language, text) => {
  expect(formatReadout(sample, language, labels)).toBe(text)
})

test.each([
  ['in the middle', 40, { lower: 0, upper: 80, invert: false }, 128],
  ['inverted', 40, { lower: 0, upper: 80, invert: true }, 127],
  ['above the window', 999, { lower: 0, upper: 80, invert: false }, 255],
  ['a window without width, at its level', 40, { lower: 40, upper: 40, invert: false }, 255],
  ['a window without width, below', 39, { lower: 40, upper: 40, invert: false }, 0],
  ['a sigmoid', 40, { lower: 0, upper: 80, invert: false, lutFunction: 'SIGMOID' }, null],
  ['no window yet', 40, { lower: NaN, upper: NaN, invert: false }, null],
])('the grey shown for a value %s', (_, value, mapping, grey) => {
  expect(displayedGrey(value, mapping)).toBe(grey)
})
