/*
 * Checks how the cameras of the three planes are set up, moved, turned, reshaped and panned, with
 * expected numbers that follow from one small box of voxels. The tests share the cameras built
 * here for square views and derive changed copies from them. Most steps concern a single camera,
 * while crossingOf and followingCrossing need all three together.
 */
import { expect, it } from 'vitest'
import { grownCamera, patientSides, reshapedView, standardCamera } from '#shared/geometry/body-planes.ts'
import { movedTo, turnedAbout, type ViewCamera } from '#shared/geometry/view-camera.ts'
import { nearestInVolume } from '#shared/geometry/volume-grid.ts'
import type { Vector3 } from '#shared/geometry/vectors.ts'
import type { Plane } from '../../imaging/index.ts'
import { crossingOf, followingCrossing, keptInSight, PLANES, type PlaneCameras } from './mpr-cameras.ts'

/** 100 mm from right to left, 60 from front to back, 40 from the feet up. */
const grid = {
  columns: 50, rows: 60, slices: 10, origin: [0, 0, 0], spacing: [2, 1, 4], direction: [[1, 0, 0], [0, 1, 0], [0, 0, 1]],
} as const
const cameras = Object.fromEntries(PLANES.map((plane) => [plane, standardCamera(plane, grid, 1)])) as PlaneCameras
const near = (point: Vector3) => point.map((part) => expect.closeTo(part, 6))

it('looks at each plane as doctors do: from the feet, from the left, from the front', () => {
  expect(Object.fromEntries(PLANES.map((plane) => [plane, patientSides(cameras[plane])]))).toEqual({
    axial: { left: 'R', right: 'L', top: 'A', bottom: 'P' },
    sagittal: { left: 'A', right: 'P', top: 'S', bottom: 'I' },
    coronal: { left: 'R', right: 'L', top: 'S', bottom: 'I' },
  })
})

it('finds where the planes cross, however they were moved and turned', () => {
  // At first, the planes cross in the middle of a voxel.
  expect(crossingOf(cameras)).toEqual(near([48, 29, 16]))
  const point: Vector3 = [20, 40, 12]
  const moved = { ...cameras, ...Object.fromEntries(PLANES.map((plane) => [plane, movedTo(cameras[plane], point)])) }
  expect(crossingOf(moved)).toEqual(near(point))
  // Both planes turn by the same angle about the axial normal, so they stay across each other and
  // still meet in one point.
  const turn = (plane: 'sagittal' | 'coronal') => turnedAbout(moved[plane], point, moved.axial.normal, 0.5)
  const turned = { ...moved, sagittal: turn('sagittal'), coronal: turn('coronal') }
  expect(crossingOf(turned)).toEqual(near(point))
  // Half a radian is about 29 degrees, enough to name the left and right edges by two letters. The
  // turn leaves the up direction alone.
  expect(patientSides(turned.coronal)).toMatchObject({ left: 'RP', right: 'LA', top: 'S' })
})

const { axial, coronal } = cameras
const turnedCoronal = turnedAbout(coronal, coronal.centre, axial.normal, 0.5)

// In the axial view the volume is 100 mm wide and 60 high, so it fits at height 100 for aspect 1
// and at 60 for aspect 4. Twice the fitting height stays twice: 200 becomes 120. A visible width
// of 50 needs height 100 at aspect 0.5. Centred at y 49.5, the view needs 50 mm to reach the
// volume's edge at -0.5, so 100 remains.
it.each<[string, ViewCamera, before: number, after: number, height: number]>([
  ['the whole volume', axial, 1, 4, 60],
  ['a part of it, but for what a wider view adds', { ...axial, height: 50 }, 1, 4, 50],
  ['a part of it that a narrower view would cut off', { ...axial, height: 50 }, 1, 0.5, 100],
  ['a small picture of the volume', { ...axial, height: 200 }, 1, 4, 120],
  ['a picture that was moved aside', { ...axial, centre: [49, 49.5, 16] }, 1, 4, 100],
  // After the turn, the volume is 117 mm wide.
  ['the head on a turned plane', { ...turnedCoronal, height: 40 }, 2.5, 4, 40],
])('keeps in sight, when a view changes its shape: %s', (_, camera, before, after, height) => {
  const changed = reshapedView(grid, { camera, aspect: before }, camera, after)
  expect(changed.camera.height).toBeCloseTo(height)
  // Meanwhile the user has only scrolled.
  const scrolled = movedTo(changed.camera, [3, 4, 5])
  // Going back to the old shape restores the old height even after scrolling, and the scrolled
  // centre is kept.
  expect(reshapedView(grid, changed, scrolled, before).camera).toEqual({ ...scrolled, height: expect.closeTo(camera.height) })
  const zoomed = { ...changed.camera, height: changed.camera.height / 2 }
  expect(reshapedView(grid, changed, zoomed, after).camera).toEqual(zoomed)
})

it('stays on its slice when more of the series is found, and shows all of it where it did before', () => {
  const grown = { ...grid, slices: 50 }
  const scrolled = movedTo(cameras.axial, [0, 0, 8])
  expect(grownCamera('axial', grid, grown, 1, scrolled)).toEqual(scrolled)
  // 50 slices of 4 mm are 200 mm high, and their middle lies at 49 * 4 / 2 = 98.
  expect(grownCamera('coronal', grid, grown, 1, cameras.coronal)).toMatchObject({ height: 200, centre: near([49, 29, 98]) })
  const zoomed = { ...cameras.coronal, height: 50 }
  expect(grownCamera('coronal', grid, grown, 1, zoomed)).toEqual(zoomed)
})

it('goes along when the correction of a tilt moves the tissue', () => {
  const way: Vector3 = [0, -8, 0]
  expect(grownCamera('coronal', grid, grid, 1, cameras.coronal, way)).toEqual(movedTo(cameras.coronal, [0, 21, 0]))
  // A view that shows all of the volume goes on doing so.
  expect(grownCamera('axial', grid, grid, 1, cameras.axial, way)).toEqual(cameras.axial)
  const zoomed = { ...cameras.axial, height: 20 }
  expect(grownCamera('axial', grid, grid, 1, zoomed, way).centre[1]).toBeCloseTo(zoomed.centre[1] - 8)
})

it('pans a view no further than it takes to see the point', () => {
  // The view is 100 mm wide, so a pixel is half a millimetre. Its right edge lies at 99 mm.
  const size = { width: 200, height: 200 }
  // The identity matters: followingCrossing takes the same object coming back as the sign that the
  // point is in sight.
  expect(keptInSight(axial, [80, 20, 18], size)).toBe(axial)
  const { centre } = keptInSight(axial, [109, 20, 18], size)
  expect(centre).toEqual(near([109 - 50 + 5, 29.5, 16]))
})

it('follows the crossing in views that showed it while one plane is scrolled, and everywhere when it is set', () => {
  const size = { width: 200, height: 200 }
  // The axial view is zoomed onto a finding, and the planes cross beside it. The other views are zoomed onto the crossing.
  const zoomed = { ...cameras, axial: { ...cameras.axial, centre: [20, 20, 16], height: 10 }, coronal: { ...cameras.coronal, height: 10 } } as PlaneCameras
  const through = (z: number, ...planes: Plane[]) => ({ ...zoomed, ...Object.fromEntries(planes.map((plane) => [plane, movedTo(zoomed[plane], [48, 29, z])])) })
  const following = (now: PlaneCameras) => followingCrossing(now, zoomed, () => size)
  // The coronal view shows z 13 to 23, so a crossing at 20 is still in it and one at 36 is not.
  // The axial view did not show the crossing before and stays.
  expect(following(through(20, 'axial'))).toEqual([])
  expect(following(through(36, 'axial'))).toEqual(['coronal'])
  // Here more than one camera differs from before, so the axial view has to follow as well.
  expect(following(through(20, ...PLANES))).toEqual(['axial'])
})

it('keeps a point in the volume, however that lies in the patient', () => {
  expect(nearestInVolume(grid, [20, 40, 12])).toEqual(near([20, 40, 12]))
  expect(nearestInVolume(grid, [-5, 400, 12])).toEqual(near([0, 59, 12]))
  const upright = { ...grid, origin: [10, 0, 0], direction: [[0, 1, 0], [0, 0, -1], [-1, 0, 0]] } as const
  // Along the slices the point is 60 mm away, but the last slice lies at 9 * 4 = 36, so x is 10 -
  // 36 = -26.
  expect(nearestInVolume(upright, [-50, 20, 5])).toEqual(near([-26, 20, 0]))
})
