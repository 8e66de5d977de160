/*
 * Checks where the other planes' lines and handles fall in an axial view of 400 x 200 px, and what
 * a press takes hold of there. The planes cross at [100, 50], off the middle, so that one handle
 * falls outside the view.
 */
import { expect, it } from 'vitest'
import { standardCamera } from '#shared/geometry/body-planes.ts'
import { turnedAbout } from '#shared/geometry/view-camera.ts'
import { crosshairLines, gripAt, isInRing } from './crosshair-lines.ts'
import { PLANES, type PlaneCameras } from './mpr-cameras.ts'

const grid = {
  columns: 100, rows: 100, slices: 100, origin: [0, 0, 0], spacing: [1, 1, 1], direction: [[1, 0, 0], [0, 1, 0], [0, 0, 1]],
} as const
const cameras = Object.fromEntries(PLANES.map((plane) => [plane, standardCamera(plane, grid, 1)])) as PlaneCameras
const size = { width: 400, height: 200 }
const centre = [100, 50] as const

it('draws each other plane from edge to edge, with its handles on both sides of the centre', () => {
  const lines = crosshairLines(cameras, 'axial', centre, size)
  expect(lines.map(({ plane }) => plane)).toEqual(['sagittal', 'coronal'])
  expect(lines[0]!.ends.toSorted(([, a], [, b]) => a - b)).toEqual([[100, 0], [100, 200]])
  expect(lines[1]!.ends.toSorted(([a], [b]) => a - b)).toEqual([[0, 50], [400, 50]])
  // The upper handle of the upright line would lie above the view and is left out.
  expect(lines.map(({ handles }) => handles.length)).toEqual([1, 2])
})

it('turns the lines with their planes, anticlockwise in the view', () => {
  const { centre: point, normal } = cameras.axial
  const turned = { ...cameras, coronal: turnedAbout(cameras.coronal, point, normal, Math.PI / 4) }
  // On the screen y grows downwards, so a slope of -1 rises to the right.
  const [[ax, ay], [bx, by]] = crosshairLines(turned, 'axial', centre, size).find(({ plane }) => plane === 'coronal')!.ends
  expect((by - ay) / (bx - ax)).toBeCloseTo(-1)
})

it('has no line for a plane that is out of sight', () => {
  // The upright sagittal line would stand at x 500, beyond the width of 400, while the level
  // coronal one at y 50 still crosses the view.
  expect(crosshairLines(cameras, 'axial', [500, 50], size).map(({ plane }) => plane)).toEqual(['coronal'])
})

// A handle lies at [164, 50]. The first press is 5 px from it, the second about 7 px from the
// centre. The coronal line at y 50 is 8 px from the third press and 11 px from the last, just past
// its reach of 10.
it.each([
  ['a handle, before the line that it is on', [164, 55], { kind: 'rotate' }],
  ['the centre, before the lines that cross there', [105, 55], { kind: 'center' }],
  ['the nearest line', [300, 58], { kind: 'move', plane: 'coronal' }],
  ['nothing', [300, 61], undefined],
] as const)('takes hold of %s', (_, point, grip) => {
  expect(gripAt(point, crosshairLines(cameras, 'axial', centre, size), centre)).toEqual(grip)
})

it('counts the edge of a ring as the ring', () => {
  const lines = crosshairLines(cameras, 'axial', centre, size)
  expect([[164, 58], [164, 58.1]].map(([x, y]) => isInRing([x!, y!], lines))).toEqual([true, false])
})
