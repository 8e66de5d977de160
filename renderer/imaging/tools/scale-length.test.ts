import { expect, test } from 'vitest'
import { scaleLabel, scaleLengthMm } from './scale-length.ts'

test.each([
  [460, '10 cm'],
  [285.8, '10 cm'],
  [285, '5 cm'],
  [40, '1 cm'],
  [20, '5 mm'],
  [2, '500 µm'],
])('an image %s mm wide has a scale of %s', (width, label) => {
  expect(scaleLabel(scaleLengthMm(width))).toBe(label)
})
