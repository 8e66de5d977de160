import { expect, test } from 'vitest'
import { planGantryTiltCorrection } from '#shared/geometry/slices/tilt-plan.ts'
import type { Vector3 } from '#shared/geometry/vectors.ts'
import type { VolumeGrid } from '#shared/geometry/volume-grid.ts'
import type { BrushMaskRle } from '#shared/lesions/volume-records.ts'
import { lesion } from '../../../tests/stores/make-lesion.ts'
import { gridOfSlices, gridOfTiltPlan } from '../../imaging/voxels/grid-of-slices.ts'
import type { LesionSlice } from '../../../workers/lesions/body/body.ts'
import { areaOf } from '../../../workers/lesions/region.ts'
import { lesionInVolume } from './lesion-outlines.ts'

const iop = [1, 0, 0, 0, 1, 0] as const
/** Slices that are shifted by `beside` pixels, each against the one before. */
const stackOf = (count: number, beside: number) =>
  Array.from({ length: count }, (_, index) => ({ ipp: [0, index * beside, index * 10] as Vector3, iop, pixelSpacing: [1, 1] as const, rows: 50, columns: 50 }))
const instancesOf = (slices: ReturnType<typeof stackOf>) =>
  slices.map(({ ipp, ...image }, index) =>
    ({ ...image, filePath: `${index}`, hasPixelData: true, sopInstanceUID: `${index}`, imagePositionPatient: ipp, imageOrientationPatient: iop }))
const BOX = [[10, 10], [20, 10], [20, 20], [10, 20]] as const
const lesionOn = (indices: readonly number[], mask?: BrushMaskRle) =>
  ({ ...lesion('a'), outlines: indices.map((index) => ({ sopInstanceUID: `${index}`, outer: BOX, holes: [], ...(mask && { brushMaskRle: mask }) })) })

test('an outline lies on the pixels that it was drawn on, whether or not the tilt is corrected', () => {
  // Slices of a tilted gantry are shifted against each other.
  const slices = stackOf(5, 2)
  const rowsIn = (grid: VolumeGrid) =>
    lesionInVolume(lesionOn([0, 4]), instancesOf(slices), grid).map(({ slice, region: { y, resolution = 1 } }) => [slice, y / resolution])
  expect(rowsIn(gridOfSlices(slices)!.grid)).toEqual([[0, 10], [4, 10]])
  const plan = planGantryTiltCorrection(slices)
  expect(plan.ok && rowsIn(gridOfTiltPlan(plan))).toEqual([[0, 10], [4, 18]])
})

test('a volume of every second slice has one outline of a lesion on each, for two would cancel out', () => {
  const slices = stackOf(6, 0)
  const { grid } = gridOfSlices(slices.filter((_, index) => index % 2 === 0))!
  expect(lesionInVolume(lesionOn([0, 1, 2, 3, 4, 5]), instancesOf(slices), grid).map(({ slice }) => slice)).toEqual([0, 1, 2])
})

test('a painted lesion is as large as its mask, whatever lines stand beside it', () => {
  const slices = stackOf(3, 0)
  const { grid } = gridOfSlices(slices)!
  const [{ region }] = lesionInVolume(lesionOn([1], { x: 30, y: 30, width: 4, height: 2, runs: [1, 6, 1] }), instancesOf(slices), grid) as [LesionSlice]
  expect([region.x, region.y, areaOf(region)]).toEqual([30, 30, 6])
})
