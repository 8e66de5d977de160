import { expect, test } from 'vitest'
import type { InstanceRecord } from '../images/instance-record.ts'
import { toRadians } from '../geometry/angles.ts'
import { planesParallel } from '../geometry/planes.ts'
import { getInstancePlane } from '../geometry/slices/slice-plane.ts'
import type { Vector3 } from '../geometry/vectors.ts'
import { getLinkedScrollEligibility } from './linked-scroll-eligibility.ts'

const image = (changes: Partial<InstanceRecord> = {}): InstanceRecord => ({
  filePath: '1.dcm', hasPixelData: true, imagePositionPatient: [0, 0, 0], imageOrientationPatient: [1, 0, 0, 0, 1, 0], ...changes,
})
const placeless = image({ imagePositionPatient: undefined })

test('planes up to about 11.5 degrees apart count as parallel, whichever way they look', () => {
  const normal = (degrees: number): Vector3 => [0, Math.sin(toRadians(degrees)), Math.cos(toRadians(degrees))]
  expect([0, 11, 12, 168, 169, 180].filter((degrees) => planesParallel(normal(0), normal(degrees)))).toEqual([0, 11, 169, 180])
})

test('directions that run along each other span no plane', () => {
  expect(getInstancePlane(image({ imageOrientationPatient: [1, 0, 0, 1, 0, 0] }))).toBeUndefined()
})

test.each([
  ['one series without any position', 'same_for', placeless, placeless, 'A'],
  ['a series without positions', 'missing_geometry', image(), placeless, 'B'],
  ['series of different spaces', 'misaligned', image({ frameOfReferenceUID: '1 ' }), image({ frameOfReferenceUID: '2' }), 'B'],
  ['series of one space', 'same_for', image({ frameOfReferenceUID: '1 ' }), image({ frameOfReferenceUID: '1' }), 'B'],
  ['a series that names no space', 'same_for', image({ frameOfReferenceUID: '1' }), image({ frameOfReferenceUID: ' ' }), 'B'],
  ['series of two studies that name no space', 'misaligned', image({ studyInstanceUID: '1' }), image({ studyInstanceUID: '2' }), 'B'],
])('%s: %s', (_, tier, a, b, uidOfB) => {
  const eligibility = getLinkedScrollEligibility([a], [b], 'A', uidOfB)
  expect(eligibility).toMatchObject({ ok: tier === 'same_for', tier })
})
