import { expect, test } from 'vitest'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { acquisitionPlaneFromIop, canRebuildPlanes } from './cell-plane.ts'

test.each([
  ['axial', [1, 0, 0, 0, 1, 0]],
  ['axial', [1, 0, 0, 0, 0.96, -0.28]],
  ['coronal', [1, 0, 0, 0, 0, -1]],
  ['sagittal', [0, 1, 0, 0, 0, -1]],
  [undefined, [1, 0, 0, 0, Math.SQRT1_2, Math.SQRT1_2]],
  [undefined, [1, 0, 0]],
  [undefined, [1, 0, 0, 0, NaN, 0]],
])('%s is the plane of %j', (plane, cosines) => {
  expect(acquisitionPlaneFromIop(cosines)).toBe(plane)
})

test('other planes need to know where each slice lies, besides a series that makes a volume', () => {
  const slice = (z: number): InstanceRecord => ({
    filePath: `${z}.dcm`, hasPixelData: true, rows: 64, columns: 64, imagePositionPatient: [0, 0, z], imageOrientationPatient: [1, 0, 0, 0, 1, 0],
  })
  const slices = Array.from({ length: 40 }, (_, z) => slice(z))
  const placeless = slices.with(39, { ...slices[0]!, imagePositionPatient: undefined })
  const able = [slices, placeless, slices.slice(20)].map((instances) => canRebuildPlanes({ modality: 'CT', instances }))
  expect(able).toEqual([true, false, false])
})
