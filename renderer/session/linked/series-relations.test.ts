import { expect, it } from 'vitest'
import type { Vector3 } from '#shared/geometry/vectors.ts'
import type { IndexSeries } from '#shared/studies/study-index.ts'
import type { Plane } from '../../imaging/index.ts'
import type { Cell } from '../../viewer/index.ts'
import { relationsOf } from './series-relations.ts'

const AXIAL = [1, 0, 0, 0, 1, 0]
const SAGITTAL = [0, 1, 0, 0, 0, -1]

const series = (seriesInstanceUID: string, images: readonly (readonly [orientation: number[], position: Vector3])[], frameOfReferenceUID?: string) =>
  ({
    seriesInstanceUID,
    instances: images.map(([imageOrientationPatient, imagePositionPatient], at) => ({
      filePath: `${seriesInstanceUID}${at}`, hasPixelData: true, imageOrientationPatient, imagePositionPatient, frameOfReferenceUID,
    })),
  }) as unknown as IndexSeries

const cell = (shown: IndexSeries, plane: Plane | null = null) =>
  ({ listed: { getState: () => ({ series: shown }) }, reformat: { state: { getState: () => ({ plane }) } } }) as unknown as Cell

const axial = series('1', [0, 10, 20, 30, 40].map((z) => [AXIAL, [0, 0, z]]))

it('knows that a localizer looks several ways', () => {
  const localizer = series('2', [[SAGITTAL, [0, 0, 30]], [SAGITTAL, [5, 0, 30]], [AXIAL, [0, 0, 10]], [AXIAL, [0, 0, 29]]])
  expect(relationsOf(cell(axial), cell(localizer)).toSorted()).toEqual(['alike', 'crossing'])
})

it('goes by the plane that a cell shows, also where both show one series', () => {
  const relations = (one: Plane | null, other: Plane | null) => relationsOf(cell(axial, one), cell(axial, other))
  expect([relations(null, null), relations(null, 'sagittal'), relations('coronal', 'sagittal'), relations('coronal', 'coronal')])
    .toEqual([['alike'], ['crossing'], ['crossing'], ['alike']])
})

it('lets series of different days go together that were taken from the same side', () => {
  const onDay = (day: string, orientation: number[]) => cell(series(day, [[orientation, [0, 0, 0]]], day))
  expect([relationsOf(onDay('3', AXIAL), onDay('4', AXIAL)), relationsOf(onDay('3', AXIAL), onDay('4', SAGITTAL))]).toEqual([['alike'], []])
})
