import { expect, test } from 'vitest'
import type { Vector3 } from '#shared/geometry/vectors.ts'
import { upArrowSliceDelta } from './slice-direction.ts'

test.each<[string, Vector3 | undefined, Vector3 | undefined, 1 | -1]>([
  ['axial, feet first', [0, 0, -100], [0, 20, 100], 1],
  ['axial, head first', [0, 0, 100], [0, 0, -100], -1],
  ['sagittal', [-80, 0, 0], [80, 0, 10], -1],
  ['a single place', [0, 0, 5], [0, 0, 5], -1],
  ['without positions', undefined, [0, 0, 5], -1],
])('the up button in a stack that is %s', (_, first, last, delta) => {
  expect(upArrowSliceDelta(first, last)).toBe(delta)
})
