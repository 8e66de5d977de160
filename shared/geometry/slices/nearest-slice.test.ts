/*
 * Checks how places and stack indexes are turned into each other, and when two series may be
 * scrolled together. The series consist mostly of axial images that differ in z, so the expected
 * indexes can be counted by hand, with each frame of a file counting as one image.
 */
import { expect, test } from 'vitest'
import type { InstanceRecord } from '../../images/instance-record.ts'
import type { Vector3 } from '../vectors.ts'
import { getLinkedScrollEligibility } from '../../studies/linked-scroll-eligibility.ts'
import {
  displayableIndexForStackImageIndex, findNearestStackImageIndex, findNearestStackImageIndexForPatientPoint,
} from './nearest-slice.ts'
import { toRadians } from '../angles.ts'
import { planesParallel } from '../planes.ts'
import { getInstancePlane } from './slice-plane.ts'

const image = (z: number, changes: Partial<InstanceRecord> = {}): InstanceRecord => ({
  filePath: `${z}.dcm`, hasPixelData: true, imagePositionPatient: [0, 0, z], imageOrientationPatient: [1, 0, 0, 0, 1, 0], ...changes,
})
const placeless = image(0, { imagePositionPatient: undefined })

test('planes up to about 11.5 degrees apart count as parallel, whichever way they look', () => {
  const normal = (degrees: number): Vector3 => [0, Math.sin(toRadians(degrees)), Math.cos(toRadians(degrees))]
  // 1 − cos 11° is 0.018, below the tolerance of 0.02, while 1 − cos 12° is 0.022.
  expect([0, 11, 12, 168, 169, 180].filter((degrees) => planesParallel(normal(0), normal(degrees)))).toEqual([0, 11, 169, 180])
})

test('directions that run along each other span no plane', () => {
  expect(getInstancePlane(image(0, { imageOrientationPatient: [1, 0, 0, 1, 0, 0] }))).toBeUndefined()
})

test('an image is found by its place, with the frames before it counted', () => {
  // On the stack these take the indexes 0, 1 to 3, 4 and 5: the image without a place is not found
  // by distance but still counts. At z = 5 the first two are equally near, and the earlier one
  // wins.
  const series = [image(0), image(10, { numberOfFrames: 3 }), placeless, image(20)]
  const nearest = (z: number) => [
    findNearestStackImageIndex(series, [5, 5, z], [0, 0, 1]),
    findNearestStackImageIndexForPatientPoint(series, [5, 5, z]),
  ]
  expect([nearest(-9), nearest(5), nearest(14), nearest(16)]).toEqual([[0, 0], [0, 0], [1, 1], [5, 5]])
  // A localizer holds images in three directions: one that is upright to the plane must not be found.
  const upright = image(16, { imageOrientationPatient: [1, 0, 0, 0, 0, -1] })
  // The upright image lies at z = 16 itself and would win with index 0 if it counted. The one at
  // 20 is found instead, one index later than before.
  expect(findNearestStackImageIndex([upright, ...series], [5, 5, 16], [0, 0, 1])).toBe(6)
  expect(findNearestStackImageIndex([placeless, placeless], [0, 0, 9], [0, 0, 1])).toBe(0)
  // Index 3 passes the single image and leaves 2, which is below the 3 frames of the next, so
  // instance 1 holds it.
  expect([-2, 0, 1, 3, 4, 5, 99].map((index) => displayableIndexForStackImageIndex(series, index))).toEqual([0, 0, 1, 1, 2, 3, 3])
})

test.each([
  ['one series without any position', 'same_for', placeless, placeless, 'A'],
  ['a series without positions', 'missing_geometry', image(0), placeless, 'B'],
  ['series of different spaces', 'misaligned', image(0, { frameOfReferenceUID: '1 ' }), image(0, { frameOfReferenceUID: '2' }), 'B'],
  ['series of one space', 'same_for', image(0, { frameOfReferenceUID: '1 ' }), image(0, { frameOfReferenceUID: '1' }), 'B'],
  ['a series that names no space', 'same_for', image(0, { frameOfReferenceUID: '1' }), image(0, { frameOfReferenceUID: ' ' }), 'B'],
])('%s: %s', (_, tier, a, b, uidOfB) => {
  // In the first row both sides carry the same UID, and there the lack of positions does not
  // matter.
  const eligibility = getLinkedScrollEligibility([a], [b], 'A', uidOfB)
  expect(eligibility).toMatchObject({ ok: tier === 'same_for', tier })
})
