import { expect, it } from 'vitest'
import type { Vector3 } from '#shared/geometry/vectors.ts'
import type { IndexSeries } from '#shared/studies/study-index.ts'
import { relationsOf, sliceBeside, sliceThrough } from './peer-slices.ts'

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
  expect([sliceBeside(axial, 3, localizer), sliceBeside(localizer, 3, axial), sliceBeside(localizer, 1, axial)]).toEqual([3, 3, 1])
})

it('goes by the place only where both series measure from the same point of the patient', () => {
  const images = [0, 10, 20, 30, 40].map((z) => [AXIAL, [0, 0, z]] as [number[], Vector3])
  const [now, reversed, another] = [series('1', images, 'now'), series('2', images.toReversed(), 'now'), series('3', images.toReversed(), 'then')]
  expect([reversed, another].map((peer) => sliceBeside(now!, 1, peer!))).toEqual([3, 1])
  expect([reversed, another].map((peer) => sliceThrough(now!, [0, 0, 10], peer!))).toEqual([3, undefined])
})
