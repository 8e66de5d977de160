import { expect, it } from 'vitest'
import { toRadians } from '#shared/geometry/angles.ts'
import type { SliceGeometry } from '#shared/geometry/slices/tilt-plan.ts'
import { along, distanceBetween, type Vector3 } from '#shared/geometry/vectors.ts'
import { placeInPatient, pointAt, pointOfPlace } from '#shared/geometry/volume-grid.ts'
import { gridOfSlices } from './grid-of-slices.ts'

const slice = (z: number, changes: Partial<SliceGeometry> = {}): SliceGeometry => ({
  ipp: [-5, 0, z], iop: [1, 0, 0, 0, 1, 0], pixelSpacing: [2, 0.5], rows: 10, columns: 20, ...changes,
})

it('is laid over the slices from the lowest to the highest, in whatever order they come', () => {
  expect(gridOfSlices([slice(3), slice(0), slice(6)])).toEqual({
    order: [1, 0, 2],
    grid: {
      columns: 20, rows: 10, slices: 3, origin: [-5, 0, 0], spacing: [0.5, 2, 3], direction: [[1, 0, 0], [0, 1, 0], [0, 0, 1]],
    },
  })
})

it('has the middle of a tilted series where it was taken', () => {
  const slices = [0, 1, 2].map((z) => slice(z, { ipp: [-5, z * 4, z] }))
  expect(gridOfSlices(slices)?.grid.origin).toEqual([-5, 4, 0])
})

/** As a scanner takes them that leans by this angle while the table moves on. */
const tiltedBy = (degrees: number): SliceGeometry[] => {
  const [y, z] = [Math.cos(toRadians(degrees)), Math.sin(toRadians(degrees))]
  return Array.from({ length: 40 }, (_, index) => slice(index * 2.5, { iop: [1, 0, 0, 0, y, z] }))
}

it.each<[string, SliceGeometry[]]>([
  ['upright slices', tiltedBy(0)],
  ...[10, -25, 35, 40].map((degrees) => [`a gantry tilted by ${degrees} degrees`, tiltedBy(degrees)] satisfies [string, SliceGeometry[]]),
  ['slices that wander to the side', tiltedBy(0).map((each, index) => ({ ...each, ipp: [index, 0, each.ipp[2]] as const }))],
])('tells where each voxel was taken: %s', (_, slices) => {
  const { grid, order } = gridOfSlices(slices)!
  for (const [column, row, index] of [[0, 0, 0], [19, 0, 39], [0, 9, 12], [7, 4, 30]] as const) {
    const { ipp, iop, pixelSpacing: [rowMm, columnMm] } = slices[order[index]!]!
    const taken = along(ipp, [column * columnMm, iop.slice(0, 3) as unknown as Vector3], [row * rowMm, iop.slice(3) as unknown as Vector3])
    const point = pointAt(grid, [column, row, index])
    expect(distanceBetween(placeInPatient(grid, point), taken)).toBeLessThan(1e-9)
    expect(distanceBetween(pointOfPlace(grid, taken), point)).toBeLessThan(1e-9)
  }
})

it('does not take the rounding of positions for a tilt, nor for uneven distances', () => {
  expect(gridOfSlices([0, 1, 2].map((z) => slice(z, { ipp: [-5, z * 0.05, z] })))?.grid.lean).toBeUndefined()
  expect(gridOfSlices([0, 0.6, 1.3, 1.9, 2.5].map((z) => slice(z)))!.places).toBeUndefined()
})

it.each([
  ['one slice', [slice(0)]],
  ['a missing slice', [slice(0), slice(1), slice(3), slice(4)]],
  ['three images at each place', [0, 0, 0, 1, 1, 1].map((z) => slice(z))],
  ['slices of two sizes', [slice(0), slice(1, { rows: 11 })]],
  ['slices of which one shows twice as much', [slice(0), slice(1), slice(2, { pixelSpacing: [4, 1] })]],
  ['slices of which one lies beside the others', [slice(0), slice(1, { ipp: [-15, 0, 1] }), slice(2)]],
  ['slices that cross', [slice(0), slice(1, { iop: [1, 0, 0, 0, 0, 1] })]],
])('is not to be had for %s', (_, slices) => {
  expect(gridOfSlices(slices)).toBeUndefined()
})
