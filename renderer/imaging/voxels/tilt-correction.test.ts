import type { Types } from '@cornerstonejs/core'
import { expect, it, vi } from 'vitest'
import { correctTilt } from './tilt-correction.ts'
import type { VolumeImage } from './volume-images.ts'

vi.stubGlobal('navigator', {})

/** Two pixels below each other, all of one value. Each slice lies a pixel further down than the one before. */
const slice = (z: number, value: number): VolumeImage => ({
  imageId: `test:${z}`,
  geometry: { ipp: [0, z, 2 * z], iop: [1, 0, 0, 0, 1, 0], pixelSpacing: [1, 1], rows: 2, columns: 1 },
  image: {
    columns: 1, numberOfComponents: 1, minPixelValue: value, maxPixelValue: value, getPixelData: () => Uint8Array.of(value, value),
  } as unknown as Types.IImage,
})

const stack = [slice(0, 10), slice(1, 20), slice(2, 30)]

it.each([
  ['along', stack],
  ['against', stack.toReversed()],
])('puts each image at its own place, also where the list runs %s their positions', async (_, images) => {
  const corrected = await correctTilt(images, new AbortController().signal, () => {})
  expect(corrected).toMatchObject({ ok: true, grid: { origin: [0, 0, 0], rows: 4, slices: 3, spacing: [1, 1, 2] } })
  expect(corrected.ok && [...corrected.voxels]).toEqual([10, 10, 10, 10, 10, 20, 20, 10, 10, 10, 30, 30])
})
