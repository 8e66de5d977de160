/*
 * Checks by the sizes of the groups which images are kept together, on images that differ only in
 * modality, position and direction.
 */
import { expect, it } from 'vitest'
import type { InstanceRecord } from '../../images/instance-record.ts'
import { finish } from '../../steps.ts'
import { groupSlices } from './slice-groups.ts'

const AXIAL = [1, 0, 0, 0, 1, 0] as const
const CORONAL = [1, 0, 0, 0, 0, -1] as const

const image = (modality: string, z?: number, imageOrientationPatient: InstanceRecord['imageOrientationPatient'] = AXIAL) =>
  ({ modality, ...(z !== undefined && { imagePositionPatient: [0, 0, z], imageOrientationPatient }) }) as InstanceRecord

// The two DX images at one place share a group while it is built, and are split at the end because
// neither lies behind the other.
it.each<[string, readonly InstanceRecord[], readonly number[]]>([
  ['slices behind each other', [image('PT', 0), image('PT', 5), image('PT', 10)], [3]],
  ['an overview before its slices', [image('CT', 0, CORONAL), image('CT', 0), image('CT', 5)], [1, 2]],
  ['one slice at many times', [image('CT', 5), image('CT', 5)], [2]],
  ['slices that have lost their places', [image('CT'), image('CT')], [2]],
  ['slices that were made of radiographs', [image('XA', 0), image('XA', 5)], [2]],
  ['radiographs, films', [image('CR'), image('CR'), image('XA')], [1, 1, 1]],
  ['radiographs that all claim one place', [image('DX', 0), image('DX', 0)], [1, 1]],
])('%s', (_, images, sizes) => {
  const groups = finish(groupSlices(images))
  // The flattened groups match the given order only because no row returns to an earlier group
  // after starting another.
  expect(groups.flat()).toEqual(images)
  expect(groups.map(({ length }) => length)).toEqual(sizes)
})
