/*
 * Checks the picture size and the corners that placesInPicture answers for three layouts, each
 * starting from equal squares.
 */
import { expect, it } from 'vitest'
import type { Size } from '#shared/geometry/view-place.ts'
import { layoutOf, type MprLayoutPreset } from './layouts.ts'
import { placesInPicture } from './picture-places.ts'

const square: Size = { width: 512, height: 512 }

// The gap is 8 px, so three columns make 3 * 512 + 2 * 8 = 1552. In the last case the sagittal
// plane spans both rows and lies at (1032 - 512) / 2 = 260.
it.each<[string, MprLayoutPreset, Partial<Record<'sagittal' | 'coronal', Size>>, ReturnType<typeof placesInPicture>]>([
  ['in a row', '1x3', {}, { size: { width: 1552, height: 512 }, corners: { axial: [0, 0], sagittal: [520, 0], coronal: [1040, 0] } }],
  ['in two rows, one of them lower', '2x2', { coronal: { width: 1032, height: 400 } }, {
    size: { width: 1032, height: 920 }, corners: { axial: [0, 0], sagittal: [520, 0], coronal: [0, 520] },
  }],
  // Beside the 3-D view, all planes have the same size.
  ['with a small one in the middle of two rows', '2x1', {}, {
    size: { width: 1032, height: 1032 }, corners: { axial: [0, 0], sagittal: [520, 260], coronal: [0, 520] },
  }],
])('puts the planes together %s', (_, preset, sizes, places) => {
  expect(placesInPicture(layoutOf(preset), { axial: square, sagittal: square, coronal: square, ...sizes })).toEqual(places)
})
