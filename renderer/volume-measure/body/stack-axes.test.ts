/*
 * Converts one place in the stack to the patient and back, for slices in several arrangements, and
 * checks when no axes can be given.
 */
import { expect, test } from 'vitest'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import type { Vector3 } from '#shared/geometry/vectors.ts'
import { placeInPatient, placeInStack, stackAxesOf } from './stack-axes.ts'

const images = (...positions: Vector3[]): InstanceRecord[] => positions.map((imagePositionPatient, index) => ({
  filePath: `${index}`, hasPixelData: true, pixelSpacing: [2, 0.5], imagePositionPatient, imageOrientationPatient: [1, 0, 0, 0, 1, 0],
}))

// From the middle of the first pixel, (4.5, 4.5, 2.5) is 4 columns of 0.5 mm, 4 rows of 2 mm and 2
// slices of 3 mm away: 12, 28, 36. Slantwise slices add 1 mm of y each. A single slice takes its
// step from the normal and the given spacing.
test.each<[string, InstanceRecord[], Vector3]>([
  ['along their normal', images([10, 20, 30], [10, 20, 33], [10, 20, 36]), [12, 28, 36]],
  ['against it', images([10, 20, 36], [10, 20, 33], [10, 20, 30]), [12, 28, 30]],
  ['slantwise', images([10, 20, 30], [10, 21, 33], [10, 22, 36]), [12, 30, 36]],
  ['alone', images([10, 20, 30]), [12, 28, 36]],
])('slices that run %s: a place on them is found in the patient and back', (_, instances, point) => {
  const axes = stackAxesOf(instances, 3)!
  expect(placeInPatient(axes, [4.5, 4.5, 2.5])).toEqual(point)
  for (const [axis, part] of placeInStack(axes, point).entries()) expect(part).toBeCloseTo([4.5, 4.5, 2.5][axis]!)
})

test('images without pixel size or position have no place in the patient', () => {
  expect(stackAxesOf(images([0, 0, 0]).map((image) => ({ ...image, pixelSpacing: undefined })), 3)).toBeUndefined()
  expect(stackAxesOf(images([0, 0, 0]).map((image) => ({ ...image, imageOrientationPatient: undefined })), 3)).toBeUndefined()
  expect(stackAxesOf([], 3)).toBeUndefined()
})

test('a lesion lies on the slices that it was outlined on, though others lie closer together', () => {
  const heights = [0, 3, 6, 9.3, 12.6]
  // Slices 2 and 3 give a step of 3.3 mm. The average over the whole stack, 3.15 mm, would put
  // slice 2 at 6.3 instead of 6.
  const axes = stackAxesOf(images(...heights.map((z): Vector3 => [0, 0, z])), 3, { first: 2, last: 3 })!
  expect([2, 3].map((slice) => placeInPatient(axes, [0.5, 0.5, slice + 0.5])[2])).toEqual([expect.closeTo(6), expect.closeTo(9.3)])
})
