import { expect, test } from 'vitest'
import type { InstanceRecord } from '#shared/instance-record.ts'
import { acquisitionPlaneFromIop, hasOtherPlanes } from './cell-plane.ts'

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

const slice = (z: number, changes: Partial<InstanceRecord> = {}): InstanceRecord => ({
  filePath: `${z}.dcm`,
  hasPixelData: true,
  rows: 64,
  columns: 64,
  imagePositionPatient: [0, 0, z],
  imageOrientationPatient: [1, 0, 0, 0, 1, 0],
  ...changes,
})
const block = (last: InstanceRecord) => [...Array.from({ length: 19 }, (_, z) => slice(z)), last]

test.each([
  ['a block of slices', true, block(slice(19))],
  ['with one slice turned', false, block(slice(19, { imageOrientationPatient: [0, 1, 0, 0, 0, -1] }))],
  ['with one slice nowhere', false, block(slice(19, { imagePositionPatient: undefined }))],
  ['with one slice of another size', false, block(slice(19, { rows: 32 }))],
  ['three slices', false, [slice(0), slice(1), slice(2)]],
  ['nothing', false, []],
])('other planes can be cut from %s: %s', (_, answer, instances) => {
  expect(hasOtherPlanes(instances)).toBe(answer)
})
