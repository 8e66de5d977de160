import { expect, it } from 'vitest'
import type { Vector3 } from '#shared/geometry/vectors.ts'
import type { IndexSeries } from '#shared/studies/study-index.ts'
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

it('knows that a localizer looks several ways', () => {
  const axial = series('1', [0, 10, 20, 30, 40].map((z) => [AXIAL, [0, 0, z]]))
  const localizer = series('2', [[SAGITTAL, [0, 0, 30]], [SAGITTAL, [5, 0, 30]], [AXIAL, [0, 0, 10]], [AXIAL, [0, 0, 29]]])
  expect(relationsOf(axial, localizer).toSorted()).toEqual(['crossing', 'parallel'])
})
