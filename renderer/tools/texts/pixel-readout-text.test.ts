/*
 * Checks the whole text that `formatReadout` builds from one pixel sample, in English and with the
 * Turkish decimal comma.
 */
import { expect, test } from 'vitest'
import { formatReadout, type PixelSample } from './pixel-readout-text.ts'

const labels = { raw: 'Raw', display: 'Display' }
/**
 * Most rows spread this sample and override only what they are about, so a change here alters
 * their expected texts too.
 */
const ct: PixelSample = { value: 40, unit: 'HU', x: 12, y: 7, grey: { stored: 1064, displayed: 153 } }

// Each row holds a title, a sample, a language and the expected text. The labels are passed in
// every row, so a row without `grey` shows that the second line needs both. A sample without
// `value` leaves only the position, without a unit.
test.each<[string, PixelSample, string, string]>([
  ['Hounsfield units are whole', ct, 'en', 'HU: 40 (12, 7)\nRaw 1064 · Display 153'],
  ['no negative zero', { ...ct, value: -0.3, grey: undefined }, 'en', 'HU: 0 (12, 7)'],
  ['halves go away from zero', { ...ct, value: -2.5, grey: undefined }, 'en', 'HU: -3 (12, 7)'],
  ['the Turkish comma', { ...ct, value: 1234.56, unit: 'SUV', grey: undefined }, 'tr-TR', '1234,6 SUV (12, 7)'],
  ['a small value', { ...ct, value: 0.000712, unit: 'mm2/s', grey: undefined }, 'en', '0.000712 mm2/s (12, 7)'],
  ['"raw" is no unit', { ...ct, value: 5, unit: 'raw', grey: undefined }, 'en', '5.0 (12, 7)'],
  ['a fraction', { ...ct, value: 0.0008, unit: 'raw', grey: { stored: 0.0008, displayed: 1 } }, 'en', '0.0008 (12, 7)\nRaw 0.0008 · Display 1'],
  ['a curved window has no grey', { ...ct, grey: { stored: 1064, displayed: null } }, 'en', 'HU: 40 (12, 7)\nRaw 1064 · Display —'],
  ['ultrasound in mm', { value: 9, unit: '', x: 20, y: 4.05, coordinateUnit: 'mm' }, 'en', '9.0 (x 20.0 · y 4.1 mm)'],
  ['a colour is no value', { unit: 'raw', x: 12, y: 7 }, 'en', '(12, 7)'],
])('%s', (_, sample, language, text) => {
  expect(formatReadout(sample, language, labels)).toBe(text)
})
