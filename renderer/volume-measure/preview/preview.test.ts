/*
 * Tests the pure functions behind the 3-D preview: how parts are grouped and coloured, how stack
 * axes map to the view, where lesions lie in mm, and which surface a click meets. No WebGL or DOM
 * is needed, and the expected numbers are small enough to check by hand.
 */
import { expect, test } from 'vitest'
import type { Vector3 } from '#shared/geometry/vectors.ts'
import type { LesionPart } from '../../../workers/lesions/body/parts.ts'
import type { Surface } from '../../../workers/lesions/body/surface.ts'
import { FIRST_EYE, projectionOf, surfaceAt, tiltedBy, tiltedProjection, turnedBy } from './projection.ts'
import { partViewsOf } from './part-views.ts'
import { placedIn, spaceOf } from './space.ts'

const part = (voxels: number): LesionPart => ({ voxels, core: 0, slices: [] })

// Nine equal parts of 50 exceed the number of parts shown: seven stay single and the last two
// become one entry. A lone small part stays single, since an entry for bits needs at least two.
test.each<[string, number[], (number | 'bits')[][]]>([
  ['one part: nothing to choose', [500], []],
  ['a single small one stands for itself', [5000, 400, 1], [[5000], [400], [1]]],
  ['small ones are offered together', [5000, 400, 4, 1], [[5000], [400], ['bits', 4, 1]]],
  ['so are the last of many', Array(9).fill(50), [[50], [50], [50], [50], [50], [50], [50], ['bits', 50, 50]]],
])('%s', (_, sizes, expected) => {
  const views = partViewsOf(sizes.map(part), 'rgb(37, 99, 235)')
  expect(views.map(({ parts, areBits }) => [...(areBits ? ['bits'] : []), ...parts.map(({ voxels }) => voxels)])).toEqual(expected)
  // No two views share a colour. This needs a palette that covers all single parts, as
  // `partViewsOf` starts over when it runs out.
  expect(new Set(views.map(({ color }) => color)).size).toBe(views.length)
  if (views[0]) expect(views[0].color).toBe('rgb(37, 99, 235)')
})

const AXIAL = { first: [0, 0, 0], column: [2, 0, 0], row: [0, 2, 0], slice: [0, 0, -5] } as const

test('a lesion is seen as it lies in the patient, whichever way its slices run', () => {
  const front = { right: [1, 0, 0], up: [0, 0, 1] } as const
  // The viewer is along right × up = [0, -1, 0], so rows that run to +y move away from the viewer.
  const [column, row, slice] = projectionOf(front, AXIAL)
  // The columns run to the right, the rows away from the viewer, and the slices to the feet.
  for (const [axis, way] of [column, row, slice].entries()) for (let at = 0; at < 3; at++) expect(way[at]).toBeCloseTo([[1, 0, 0], [0, 0, -1], [0, -1, 0]][axis]![at]!)
  // `projectionOf` derives the third direction from right and up, so turning must keep them at
  // length 1 and at right angles.
  const turned = turnedBy(turnedBy(FIRST_EYE, 0.3, -0.2), -1, 2)
  expect(Math.hypot(...turned.right)).toBeCloseTo(1)
  expect(turned.right.reduce((sum, each, at) => sum + each * turned.up[at]!, 0)).toBeCloseTo(0)
})

test('outlines are turned from how they lie on the image', () => {
  // Adding 0 turns -0 into 0, which `toEqual` tells apart.
  const shown = (...tilt: Parameters<typeof tiltedProjection>) => tiltedProjection(...tilt).map((way) => way.map((part) => Number(part.toFixed(3)) + 0))
  expect(shown([0, 0])).toEqual([[1, 0, 0], [0, -1, 0], [0, 0, 1]])
  // Whoever drags to the right sees the far end of the lesion move there, and whoever drags down sees it move up.
  const quarter = Math.PI / 2
  expect(shown(tiltedBy([0, 0], quarter, 0))[2]).toEqual([1, 0, 0])
  expect(shown(tiltedBy([0, 0], 0, quarter))[2]).toEqual([0, 1, 0])
})

test('heights are true where the gantry was tilted', () => {
  const front = { right: [1, 0, 0], up: [0, 0, 1] } as const
  // The slice step is 5 mm long but rises only 4 mm at right angles to the slices. Divided by 4 it
  // is [0, 0.75, 1]: up 1, and 0.75 away from the viewer.
  const [, , slice] = projectionOf(front, { ...AXIAL, slice: [0, 3, 4] })
  expect(slice.map((part) => part.toFixed(2))).toEqual(['0.00', '1.00', '-0.75'])
})

test('lesions lie at their true distance, also where slices lie unevenly', () => {
  const region = { x: 0, y: 0, width: 1, height: 1, runs: [1], startsWithOne: true as const }
  const images = [{ uid: 'a', rows: 1, columns: 1, pixelSpacing: [1, 1] as const }]
  const heightIn = (slice: number, positionsMm?: readonly number[]) =>
    spaceOf([placedIn({ images, indices: new Map(), spacingMm: 2, ...(positionsMm && { positionsMm }) }, [{ slice, region }])!]).middle[2]
  // With even slices of 2 mm, slice 5 reaches from 10 to 12, so its middle is 11.
  expect([heightIn(1), heightIn(5)]).toEqual([3, 11])
  const thickAbove = [0, 2, 4, 6, 10, 14, 18]
  // Zero lies 1 mm below the first position, so slice 5 at 14 has its middle at 15.
  expect([heightIn(1, thickAbove), heightIn(5, thickAbove)]).toEqual([3, 15])
})

test('a click meets the surface in front', () => {
  const triangle = (z: number): Surface => ({ points: Float32Array.from([0, 0, z, 4, 0, z, 0, 4, z]), normals: new Float32Array(9), triangles: Uint32Array.from([0, 1, 2]) })
  const straight: readonly [Vector3, Vector3, Vector3] = [[1, 0, 0], [0, 1, 0], [0, 0, 1]]
  // A larger z is nearer to the viewer, so the triangle at 5 wins although it is neither first nor
  // last.
  expect(surfaceAt([triangle(1), triangle(5), triangle(3)], straight, 1, 1)).toBe(1)
  // The slanted edge runs along x + y = 4, so the point (3, 3) is outside.
  expect(surfaceAt([triangle(1)], straight, 3, 3)).toBeUndefined()
})
