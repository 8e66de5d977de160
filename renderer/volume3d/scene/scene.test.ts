import type { VolumeGrid } from '#shared/geometry/volume-grid.ts'
import { dot } from '#shared/geometry/vectors.ts'
import { placeOnView, pointBehind } from '#shared/geometry/view-place.ts'
import { expect, it } from 'vitest'
import { continuedScene } from './continued-scene.ts'
import { faceMiddle, withFaceAt } from './crop.ts'
import { anatomicalViewOrientation, ANATOMICAL_PRESETS, fitted, rotated, zoomed } from './eye.ts'
import { takesAway } from './loop-hits.ts'
import { whyNothingIsSeen } from './nothing-seen.ts'
import { startingMrTuning } from '../colourings/mr-colourings.ts'
import { visiblePlanes, planesThroughMiddle, rangeOf, throughPoint, tilted, withPosition } from './three-planes.ts'
import { startingScene, toDraw, type VolumeScene } from './volume-scene.ts'

/** The volume measures 200 by 200 by 100 mm. */
const axial: VolumeGrid = { columns: 200, rows: 200, slices: 50, origin: [0.5, 0.5, 1], spacing: [1, 1, 2], direction: [[1, 0, 0], [0, 1, 0], [0, 0, 1]] }
const sagittal: VolumeGrid = { ...axial, direction: [[0, 1, 0], [0, 0, -1], [-1, 0, 0]] }
const size = { width: 800, height: 400 }

it.each([['axial', axial], ['sagittal', sagittal]])('looks from the side that is named, with the head or the face up, at %s slices', (_, grid) => {
  const views = ANATOMICAL_PRESETS.map((side) => anatomicalViewOrientation(side, grid)).map(({ normal, up }) => [normal, up].map((way) => way.map((part) => part + 0)))
  expect(views).toEqual([
    [[0, -1, 0], [0, 0, 1]], [[0, 1, 0], [0, 0, 1]], [[1, 0, 0], [0, 0, 1]], [[-1, 0, 0], [0, 0, 1]], [[0, 0, 1], [0, -1, 0]], [[0, 0, -1], [0, -1, 0]],
  ])
})

const front = fitted(axial, anatomicalViewOrientation('A', axial), size)

it('turns with the hand, stays true and keeps what it looks at', () => {
  const turned = Array.from({ length: 40 }).reduce<typeof front>((eye) => rotated(eye, [10, 0], size), front)
  // A drag of 400 px makes half a turn.
  expect(turned.normal).toEqual([expect.closeTo(0), expect.closeTo(1), expect.closeTo(0)])
  expect(turned.centre.map(Math.round)).toEqual([100, 100, 50])
  // The nose follows the hand.
  expect(placeOnView(rotated(front, [20, 0], size), size, [100, 0, 50])[0]).toBeGreaterThan(400)
  expect(placeOnView(rotated(front, [0, 20], size), size, [100, 0, 50])[1]).toBeGreaterThan(200)
  // So does a detail that was brought to the middle of the view.
  const close = { ...front, centre: [30, 160, 80], height: 20 } as const
  expect(placeOnView(rotated(close, [90, 70], size), size, close.centre)).toEqual([expect.closeTo(400), expect.closeTo(200)])
})

it('finds the way from the view to the patient and back, and zooms within reason', () => {
  const point = pointBehind(front, size, [123, 321], [0, 42, 0])
  expect(point[1]).toBeCloseTo(42)
  expect(placeOnView(front, size, point)).toEqual([expect.closeTo(123), expect.closeTo(321)])
  expect(zoomed(front, 2, axial, size).height).toBeCloseTo(front.height / 2)
  for (const factor of [0, -1, Number.NaN, Infinity]) expect(zoomed(front, factor, axial, size)).toBe(front)
  expect(zoomed(front, 1e9, axial, size).height).toBeGreaterThan(1)
})

it('lets three images move as far as the volume reaches, however they are tilted', () => {
  const planes = planesThroughMiddle(axial)
  expect([rangeOf('axial', planes, axial), rangeOf('sagittal', planes, axial)]).toEqual([{ min: 0, max: 100 }, { min: 0, max: 200 }])
  const aslant = tilted(planes, { z: 60 }, axial)
  expect(aslant.tilt.z).toBe(45)
  expect(rangeOf('coronal', aslant, axial).max).toBeCloseTo(100 + 141.42, 1)
  expect(rangeOf('axial', aslant, axial).max).toBeCloseTo(100)
  const far = withPosition(aslant, 'coronal', 230, axial)
  expect([far.position.coronal, tilted(far, { z: 0 }, axial).position.coronal]).toEqual([230, 200])
  expect(throughPoint(planes, [10, 20, 30], axial).position).toEqual({ sagittal: 10, coronal: 20, axial: 30 })
})

it('moves one face of the box, never through the opposite one', () => {
  const box = withFaceAt([[0, 0, 0], [1, 1, 1]], { axis: 0, end: 0 }, 0.4)
  expect(faceMiddle(box, { axis: 1, end: 1 })).toEqual([0.7, 1, 0.5])
  expect(withFaceAt(box, { axis: 0, end: 1 }, 0.1)[1][0]).toBeCloseTo(0.42)
  expect(withFaceAt(box, { axis: 2, end: 1 }, 7)[1][2]).toBe(1)
})

it('takes only a loop for a cut that hits what is left of the volume', () => {
  const cut = (from: number, to: number, seen = front) =>
    ({ outline: [[from, 100], [to, 100], [to, 200], [from, 200]] as const, eye: seen, ...size, grid: axial })
  // Seen from the front, the volume fills the middle half of the view.
  expect([cut(10, 190), cut(190, 230), cut(610, 790)].map((each) => takesAway(each, []))).toEqual([false, true, false])
  const earlier = [cut(300, 500)]
  const [nearer, back, side] = [zoomed(front, 1.1, axial, size), fitted(axial, anatomicalViewOrientation('P', axial), size), rotated(front, [100, 0], size)]
  expect([cut(310, 490), cut(310, 510), cut(310, 490, nearer), cut(310, 490, back), cut(310, 490, side)].map((each) => takesAway(each, earlier)))
    .toEqual([false, true, false, false, true])
})

it('lets the plane wait while the box is on, and has images only in MR volumes', () => {
  const kind = { grid: axial, isMr: false, isAngio: false, isLight: false }
  const ct = startingScene(kind)
  const cut: VolumeScene = { ...ct, cutPlane: { ...ct.cutPlane, isCutting: true }, isSliceOnCut: true }
  expect([toDraw(ct).cutPlane, toDraw({ ...cut, isCropOn: true }).cutPlane]).toEqual([undefined, undefined])
  expect([toDraw(cut).cutPlane?.normal, toDraw(cut).slices]).toEqual([[0, 0, -1], []])
  const mr: VolumeScene = { ...cut, range: { floor: 0, high: 10, colorHigh: 8 } }
  expect(toDraw(mr).slices).toHaveLength(1)
  const planned = { ...mr, planes: { ...mr.planes, isOn: true } }
  expect([toDraw(planned).slices.length, toDraw(planned).isVolumeShown]).toEqual([4, false])
  expect(toDraw({ ...planned, mr: { ...mr.mr, appearance: 'cloud' } })).toMatchObject({ isVolumeShown: true })
})

it.each<[string, Partial<VolumeScene>, boolean, string | undefined]>([
  ['bone', { highest: 900 }, true, undefined],
  ['muscle', { highest: 130 }, true, 'threshold'],
  ['muscle beside planes that have no sliders', { highest: 130 }, false, 'mip'],
  ['water', { highest: 0 }, true, 'images'],
  ['water as its brightest points', { highest: 0, mr: { ...startingMrTuning(false), projection: 'mip' } }, false, 'images'],
  ['a head that is hidden by its intensity', { highest: 500, isMr: true, range: { floor: 0, high: 1000, colorHigh: 800 }, mr: { ...startingMrTuning(false), intensity: 100 } }, true, 'intensity'],
])('knows what to do if nothing is seen of %s', (_, seen, hasSliders, remedy) => {
  const scene = startingScene({ grid: axial, isMr: false, isAngio: false, isLight: false })
  expect(whyNothingIsSeen({ ...scene, ...seen }, hasSliders)).toBe(remedy)
})

it('stays as the user has left it when more images of the series are found', () => {
  const grown: VolumeGrid = { ...axial, slices: 200, origin: [0.5, 0.5, -99] }
  const started = { ...startingScene({ grid: axial, isMr: false, isAngio: false, isLight: false }), size, eye: front }
  // The new slices lie 100 mm below and 200 mm above those before.
  expect(continuedScene(started, grown)).toMatchObject({ eye: { centre: [100, 100, 100], height: 400 }, cutPlane: { origin: [100, 100, 100] }, cropBox: [[0, 0, 0], [1, 1, 1]] })
  const eye = zoomed(front, 2, axial, size)
  const cutPlane = { ...started.cutPlane, isCutting: true }
  const used: VolumeScene = { ...started, eye, cutPlane, boneThreshold: 300, hiddenLesions: ['cyst'], cropBox: [[0.2, 0, 0.5], [1, 0.6, 1]] }
  expect(continuedScene(used, grown)).toMatchObject({ eye, cutPlane, boneThreshold: 300, hiddenLesions: ['cyst'], cropBox: [[0.2, 0, 0.375], [1, 0.6, 1]] })
  const planes = { ...tilted(withPosition(started.planes, 'axial', 30, axial), { x: 30 }, axial), isOn: true }
  const distances = (shown: VolumeScene) => visiblePlanes(shown.planes, shown.grid).map(({ origin, normal }) => Math.round(dot(origin, normal)))
  expect(distances(continuedScene({ ...started, planes }, grown))).toEqual(distances({ ...started, planes }))
})
