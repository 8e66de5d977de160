import { expect, test } from 'vitest'
import { planGantryTiltCorrection } from '#shared/geometry/slices/tilt-plan.ts'
import type { Vector3 } from '#shared/geometry/vectors.ts'
import { lesion } from '../../../tests/stores/make-lesion.ts'
import { gridOfSlices, gridOfTiltPlan } from '../../imaging/voxels/grid-of-slices.ts'
import { outlinesInVolume } from './lesion-outlines.ts'

const iop = [1, 0, 0, 0, 1, 0] as const
/** Slices that are shifted by `beside` pixels, each against the one before. */
const stackOf = (count: number, beside: number) =>
  Array.from({ length: count }, (_, index) => ({ ipp: [0, index * beside, index * 10] as Vector3, iop, pixelSpacing: [1, 1] as const, rows: 50, columns: 50 }))
const instancesOf = (slices: ReturnType<typeof stackOf>) =>
  slices.map(({ ipp, ...image }, index) =>
    ({ ...image, filePath: `${index}`, hasPixelData: true, sopInstanceUID: `${index}`, imagePositionPatient: ipp, imageOrientationPatient: iop }))
const lesionOn = (indices: readonly number[]) =>
  ({ ...lesion('a'), outlines: indices.map((index) => ({ sopInstanceUID: `${index}`, outer: [[10, 10], [20, 10], [20, 20]] as const, holes: [] })) })

test('an outline lies on the pixels that it was drawn on, whether or not the tilt is corrected', () => {
  // Slices of a tilted gantry are shifted against each other.
  const slices = stackOf(5, 2)
  const rowsIn = (grid: Parameters<typeof outlinesInVolume>[2]) => outlinesInVolume(lesionOn([0, 4]), instancesOf(slices), grid).map(({ slice, polygons }) => [slice, polygons[0]![0]![1]])
  expect(rowsIn(gridOfSlices(slices)!.grid)).toEqual([[0, 10], [4, 10]])
  const plan = planGantryTiltCorrection(slices)
  expect(plan.ok && rowsIn(gridOfTiltPlan(plan))).toEqual([[0, 10], [4, 18]])
})

test('a volume of every second slice has one outline of a lesion on each, for two would cancel out', () => {
  const slices = stackOf(6, 0)
  const { grid } = gridOfSlices(slices.filter((_, index) => index % 2 === 0))!
  expect(outlinesInVolume(lesionOn([0, 1, 2, 3, 4, 5]), instancesOf(slices), grid).map(({ slice }) => slice)).toEqual([0, 1, 2])
})
