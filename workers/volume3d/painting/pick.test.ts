import { expect, it } from 'vitest'
import type { VolumeGrid } from '#shared/geometry/volume-grid.ts'
import type { Scene } from '../messages.ts'
import { isHidden, pick, type Sight } from './pick.ts'

const SIDE = 40
const grid: VolumeGrid = {
  columns: SIDE, rows: SIDE, slices: SIDE, origin: [0, 0, 0], spacing: [2, 2, 2], direction: [[1, 0, 0], [0, 1, 0], [0, 0, 1]],
}

/** A plate in front with a round hole, a wall 70 mm behind it, and between them a rod that is seen through the hole. */
function valueAt(x: number, y: number, z: number): number {
  if (y === 2) return Math.hypot(x - 20, z - 20) < 8 ? 0 : 1000
  if (y === 20) return Math.abs(x - 24) < 2 ? 1000 : 0
  return y === 37 ? 1000 : 0
}

const voxels = Int16Array.from({ length: SIDE ** 3 }, (_, at) => valueAt(at % SIDE, Math.floor(at / SIDE) % SIDE, Math.floor(at / SIDE ** 2)))

/** A lesion of 4 x 4 x 4 voxels in the hole, halfway to the rod. */
const marks = { from: [13, 10, 18], size: [4, 4, 4], coverageAndNumber: new Uint8Array(128).fill(255).map((each, at) => (at % 2 ? 0 : each)) } as const

const sight = (change: Partial<Scene> = {}): Sight => ({
  store: { grid, voxels }, marks,
  scene: {
    eye: { centre: [39, 39, 39], normal: [0, -1, 0], up: [0, 0, 1], height: 80 }, width: 80, height: 80, isMoving: false, isVolumeShown: true, isMip: false,
    colouring: { opacity: [[0, 0], [500, 0], [501, 1]], colours: [[0, 1, 1, 1]], light: null },
    box: [[0, 0, 0], [1, 1, 1]], slices: [], greys: [0, 1000], isCutFaceGrey: false, lesionColours: [null], quality: 1, ...change,
  },
})

const middle = { origin: [0, 48, 0], normal: [0, 1, 0] } as const

it.each<[string, number, Partial<Scene>, number]>([
  ['the plate', 5, {}, 2],
  ['the hole, and not the wall behind it', 18, {}, 2],
  ['a rod that is seen through the hole', 24, {}, 20],
  ['a lesion', 15, { lesionColours: [[255, 0, 0]] }, 10],
  ['a place where a lesion is not shown', 15, {}, 2],
  ['the wall, once the plate is cut away', 18, { box: [[0, 0.2, 0], [1, 1, 1]] }, 37],
  ['an image that lies in the rod', 24, { isVolumeShown: false, slices: [{ ...middle, origin: [0, 40, 0] }] }, 20],
  ['black in an image, behind which nothing is seen', 18, { isVolumeShown: false, slices: [middle] }, NaN],
])('points at %s', (_, column, change, row) => {
  const found = pick(sight(change), [column * 2, 0, 38])
  // Tissue begins half a voxel in front of its middle.
  expect(found ? Math.abs(found[1] / 2 - row) : NaN).toSatisfy((away: number) => (Number.isNaN(row) ? Number.isNaN(away) : away <= 0.6))
})

it('knows what is hidden, from either side and through the hole', () => {
  const back = { eye: { ...sight().scene.eye, normal: [0, 1, 0] } } as const
  const [onPlate, onWall] = [[10, 3, 38], [36, 73, 38]] as const
  expect([isHidden(sight(), onPlate), isHidden(sight(), onWall), isHidden(sight(back), onPlate)]).toEqual([false, false, true])
  expect([isHidden(sight(), [10, 73, 38]), isHidden(sight({ isMip: true }), [10, 73, 38])]).toEqual([true, false])
})

it('takes a gap for what it is, but not what shows where the tissue was cut away', () => {
  const removed = Uint8Array.from(voxels, (_, at) => Number(Math.floor(at / SIDE) % SIDE < 20))
  const cuts = [{}, { box: [[0, 0.2, 0], [1, 1, 1]] }, { cutPlane: middle }, { cutPlane: middle, isMip: true }] as const
  const sights = [...cuts.map(sight), { ...sight(), store: { grid, voxels, removed } }]
  expect(sights.map((each) => isHidden(each, [36, 3, 38]))).toEqual([false, true, true, true, true])
  // A cut through everything leaves nothing to be seen there. Beside the volume there was nothing to be cut away.
  const nothing = { ...sight(), store: { grid, voxels, removed: new Uint8Array(voxels.length).fill(1) } }
  expect([isHidden(nothing, [10, 3, 38]), isHidden(nothing, [-10, 3, 38])]).toEqual([true, false])
  // A cut that took 1 mm off still shows what the arrow points at, one that took 5 mm does not.
  expect([72, 68].map((y) => isHidden(sight({ box: [[0, 0.92, 0], [1, 1, 1]] }), [36, y, 38]))).toEqual([false, true])
})
