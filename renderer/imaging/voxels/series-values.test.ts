import type { Types } from '@cornerstonejs/core'
import { expect, it } from 'vitest'
import { valuesOf } from './series-values.ts'

const image = (pixels: Uint8Array | Uint16Array | Int16Array | Float32Array) =>
  ({
    getPixelData: () => pixels, minPixelValue: Math.min(...pixels), maxPixelValue: Math.max(...pixels),
  }) as Types.IImage

const dark = image(Uint8Array.of(0, 9))
const air = image(Int16Array.of(-1000, 40))

it.each([
  ['Uint16Array', [dark, image(Uint16Array.of(0, 900))]],
  ['Int16Array', [dark, air]],
  ['Float32Array', [air, image(Uint16Array.of(0, 40_000))]],
  ['Float32Array', [dark, image(Float32Array.of(0.25, 3))]],
])('%s holds every image of a series', (type, images) => {
  expect(valuesOf(images).type).toBe(type)
})
