import type { Types } from '@cornerstonejs/core'
import { registerDefaultProviders, utilities } from '@cornerstonejs/metadata'
import { expect, test } from 'vitest'
import { makeDicom, type Attributes } from '../../../tests/dicom/make-dicom.ts'
import { registerFrameHeaders } from './frame-header.ts'
import { initialRange, ownWindowRange, rangeOfValues } from './initial-window.ts'
import type { VoiRange } from './voi.ts'

registerDefaultProviders()
registerFrameHeaders()

test.each([
  ['most of the values', Array.from({ length: 1001 }, (_, value) => value - 100), false, { lower: -90, upper: 890 }],
  ['uptake from nothing', [0, 0, 0, 0, 7, 9, NaN], true, { lower: 0, upper: 9 }],
  ['fractions', [0, 0.25, 0.5], false, { lower: 0, upper: 0.5 }],
  ['few among many that are alike', [...Array.from({ length: 999 }, () => 0), 4], false, { lower: 0, upper: 4 }],
  ['letters on a page', [...Array.from({ length: 999 }, () => 255), 4], false, { lower: 4, upper: 255 }],
  ['a single part', [5, 5], false, { lower: 0, upper: 5 }],
  ['nothing but air', [-1000, -1000], false, { lower: -1000, upper: -999 }],
  ['no uptake at all', [0, 0], true, { lower: 0, upper: 1 }],
])('a range that shows %s', (_, values, isUptake, range) => {
  expect(rangeOfValues(values, isUptake)).toEqual(range)
})

test.each<[string, Attributes, VoiRange]>([
  ['a map that states it for the stored values', { RescaleSlope: 0.001 }, { lower: 0, upper: 4 }],
  ['a map that states it for what these stand for', { RescaleSlope: 1 }, { lower: 0, upper: 4000 }],
  ['a CT, whose window may be as wide as it likes', { Modality: 'CT', RescaleSlope: 0.001 }, { lower: 0, upper: 4000 }],
])('the window of %s', async (name, attributes, range) => {
  const shape = { Modality: 'MR', BitsStored: 12, RescaleIntercept: 0, WindowCenter: 2000, WindowWidth: 4000 }
  await utilities.addDicomPart10Instance(name, new Uint8Array(makeDicom({ ...shape, ...attributes })))
  expect(ownWindowRange(name)).toEqual(range)
})

test('an image in colour takes no window from its file', () => {
  const image = { color: true } as Types.IImage
  expect(initialRange('colour', image)).toEqual({ lower: 0, upper: 255 })
})
