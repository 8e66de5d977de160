import { expect, it } from 'vitest'
import type { Vector3 } from '#shared/geometry/vectors.ts'
import { imageBeside, imageThrough } from './frame-planes.ts'
import type { StackFrame } from './stack-frames.ts'

const AXIAL = [1, 0, 0, 0, 1, 0] as const
const SAGITTAL = [0, 1, 0, 0, 0, -1] as const

/** The id of an image tells its direction and its place. */
const images = (orientation: typeof AXIAL | typeof SAGITTAL, places: readonly Vector3[], frameOfReferenceUID?: string): StackFrame[] => places.map((position) => ({
  imageId: `${orientation === AXIAL ? 'axial' : 'sagittal'} ${position}`,
  instance: { filePath: '', hasPixelData: true, imageOrientationPatient: orientation, imagePositionPatient: position, frameOfReferenceUID, sliceThickness: 2 },
}))
const heights = (...all: readonly number[]) => all.map((z): Vector3 => [0, 0, z])
const axialAt = (z: number) => ({ ipp: [5, 5, z] as const, normal: [0, 0, 1] as const })
const NONE: ReadonlySet<string> = new Set()

it('finds images by their place, whichever order they have, and passes over those that cannot be shown', () => {
  const stack = images(AXIAL, heights(40, 30, 20, 10, 0))
  const find = (z: number, lost = NONE) => [imageThrough(stack, { position: [3, 3, z] }, lost), imageBeside(stack, axialAt(z), lost)]
  expect([find(-9), find(14), find(16)]).toEqual(['0,0,0', '0,0,10', '0,0,20'].map((place) => [`axial ${place}`, `axial ${place}`]))
  // The next one that can be shown is the nearest, and not the next one in the direction of the move.
  expect(find(22, new Set(['axial 0,0,20']))).toEqual(['axial 0,0,30', 'axial 0,0,30'])
})

it('knows that a localizer looks several ways, and that an image without a place is beside nothing', () => {
  const localizer = [...images(SAGITTAL, [[0, 0, 30], [5, 0, 30]]), ...images(AXIAL, heights(10, 29))]
  expect(imageBeside(localizer, axialAt(30), NONE)).toBe('axial 0,0,29')
  expect(imageBeside(localizer, { ipp: [4, 0, 0], normal: [1, 0, 0] }, NONE)).toBe('sagittal 5,0,30')
  expect(imageBeside([{ imageId: 'x', instance: { filePath: '', hasPixelData: true } }], axialAt(0), NONE)).toBeUndefined()
})

it('compares places only within one space', () => {
  const stack = images(AXIAL, heights(0, 10), 'now')
  const point = { position: [0, 0, 10] as const }
  expect([undefined, 'now', 'then'].map((frameOfReference) => imageThrough(stack, { ...point, frameOfReference }, NONE))).toEqual([
    'axial 0,0,10', 'axial 0,0,10', undefined,
  ])
  // A space without a name is that of its study.
  const unnamed = images(AXIAL, heights(0, 10)).map((frame) => ({ ...frame, instance: { ...frame.instance, studyInstanceUID: 'march' } }))
  expect(['march', 'september'].map((study) => imageThrough(unnamed, { ...point, study }, NONE))).toEqual(['axial 0,0,10', undefined])
})
