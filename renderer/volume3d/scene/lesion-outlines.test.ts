import { expect, test } from 'vitest'
import { planGantryTiltCorrection } from '#shared/geometry/tilt-plan.ts'
import type { Vector3 } from '#shared/instance-record.ts'
import { lesion } from '../../../tests/stores/lesion.ts'
import { gridOfSlices, gridOfTiltPlan } from '../../imaging/voxels/volume-grid.ts'
import { outlinesInVolume } from './lesion-outlines.ts'

const iop = [1, 0, 0, 0, 1, 0] as const
/** Of a tilted gantry: each lies two pixels beside the one before. */
const slices = [0, 1, 2, 3, 4].map((place) => ({ ipp: [0, place * 2, place * 10] as Vector3, iop, pixelSpacing: [1, 1] as const, rows: 50, columns: 50 }))
const instances = slices.map(({ ipp, ...image }, place) =>
  ({ ...image, filePath: `${place}`, hasPixelData: true, sopInstanceUID: `${place}`, imagePositionPatient: ipp, imageOrientationPatient: iop }))
const outer = [[10, 10], [20, 10], [20, 20]] as const
const record = { ...lesion('a'), outlines: [0, 4].map((place) => ({ sopInstanceUID: `${place}`, outer, holes: [] })) }

test('an outline lies on the pixels that it was drawn on, whether or not the tilt is corrected', () => {
  const rowsIn = (grid: Parameters<typeof outlinesInVolume>[2]) => outlinesInVolume(record, instances, grid).map(({ slice, polygons }) => [slice, polygons[0]![0]![1]])
  expect(rowsIn(gridOfSlices(slices)!.grid)).toEqual([[0, 10], [4, 10]])
  const plan = planGantryTiltCorrection(slices)
  expect(plan.ok && rowsIn(gridOfTiltPlan(plan))).toEqual([[0, 10], [4, 18]])
})

test('a volume of every second slice has one outline of a lesion on each, for two would cancel out', () => {
  const upright = [0, 1, 2, 3, 4, 5].map((place) => ({ ipp: [0, 0, place * 10] as Vector3, iop, pixelSpacing: [1, 1] as const, rows: 50, columns: 50 }))
  const images = upright.map(({ ipp, ...image }, place) =>
    ({ ...image, filePath: `${place}`, hasPixelData: true, sopInstanceUID: `${place}`, imagePositionPatient: ipp, imageOrientationPatient: iop }))
  const outlines = images.map(({ sopInstanceUID }) => ({ sopInstanceUID, outer, holes: [] }))
  const { grid } = gridOfSlices(upright.filter((_, place) => place % 2 === 0))!
  expect(outlinesInVolume({ ...record, outlines }, images, grid).map(({ slice }) => slice)).toEqual([0, 1, 2])
})
