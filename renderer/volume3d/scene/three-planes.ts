/** Three images laid through an MR volume. Each can be moved along its own axis, and all are tilted together. */
import { toRadians } from '#shared/geometry/angles.ts'
import { along, dot, turned, type Vector3 } from '#shared/geometry/vectors.ts'
import { middleOf, reachOf, type VolumeGrid } from '#shared/geometry/volume-grid.ts'
import type { Plane } from '../../../workers/volume3d/messages.ts'

export const PLANE_ORDER = ['axial', 'coronal', 'sagittal'] as const
export type PlaneId = (typeof PLANE_ORDER)[number]
export const TILT_AXES = ['x', 'y', 'z'] as const
type TiltAxis = (typeof TILT_AXES)[number]
export const MOST_TILT_DEG = 45

/** The axis of the patient along which each image is moved. */
const AXIS_OF: Readonly<Record<PlaneId, 0 | 1 | 2>> = { sagittal: 0, coronal: 1, axial: 2 }
const AXES: readonly [Vector3, Vector3, Vector3] = [[1, 0, 0], [0, 1, 0], [0, 0, 1]]

export type ThreePlanes = {
  readonly isOn: boolean
  readonly showVolume: boolean
  readonly visible: Readonly<Record<PlaneId, boolean>>
  /** How far along its axis of the patient each image crosses the line through the volume's middle, in mm. */
  readonly position: Readonly<Record<PlaneId, number>>
  /** By how many degrees the images are tilted about each axis of the patient. */
  readonly tilt: Readonly<Record<TiltAxis, number>>
}

const forEachPlane = <T>(value: (id: PlaneId) => T) => Object.fromEntries(PLANE_ORDER.map((id) => [id, value(id)])) as Record<PlaneId, T>

export const planesThroughMiddle = (grid: VolumeGrid): ThreePlanes => ({
  isOn: false,
  showVolume: false,
  visible: { axial: true, coronal: true, sagittal: true },
  position: forEachPlane((id) => middleOf(grid)[AXIS_OF[id]]),
  tilt: { x: 0, y: 0, z: 0 },
})

function normalOf(id: PlaneId, { x, y, z }: ThreePlanes['tilt']): Vector3 {
  return turned(turned(turned(AXES[AXIS_OF[id]], AXES[0], toRadians(x)), AXES[1], toRadians(y)), AXES[2], toRadians(z))
}

/** How far an image can be moved until it leaves the volume. */
export function rangeOf(id: PlaneId, { tilt }: ThreePlanes, grid: VolumeGrid): { readonly min: number; readonly max: number } {
  const normal = normalOf(id, tilt)
  // Half the extent, along the normal, of the box around the volume whose sides follow the patient's axes.
  const half = AXES.reduce((sum, axis) => sum + (reachOf(grid, axis) / 2) * Math.abs(dot(normal, axis)), 0)
  const middle = middleOf(grid)[AXIS_OF[id]]
  return { min: middle - half, max: middle + half }
}

const between = (value: number, low: number, high: number) => Math.min(high, Math.max(low, value))

function withinReach(planes: ThreePlanes, grid: VolumeGrid): ThreePlanes {
  const position = forEachPlane((id) => {
    const { min, max } = rangeOf(id, planes, grid)
    return between(planes.position[id], min, max)
  })
  return { ...planes, position }
}

export const withPosition = (planes: ThreePlanes, id: PlaneId, position: number, grid: VolumeGrid): ThreePlanes =>
  withinReach({ ...planes, position: { ...planes.position, [id]: position } }, grid)

export function tilted(planes: ThreePlanes, tilt: Partial<ThreePlanes['tilt']>, grid: VolumeGrid): ThreePlanes {
  const next = { ...planes.tilt, ...tilt }
  const kept = Object.fromEntries(TILT_AXES.map((axis) => [axis, between(next[axis], -MOST_TILT_DEG, MOST_TILT_DEG)])) as ThreePlanes['tilt']
  return withinReach({ ...planes, tilt: kept }, grid)
}

/** Moves the three images so that they cross in the point. */
export function throughPoint(planes: ThreePlanes, point: Vector3, grid: VolumeGrid): ThreePlanes {
  const middle = middleOf(grid)
  const away = along(point, [-1, middle])
  return { ...planes, position: forEachPlane((id) => middle[AXIS_OF[id]] + dot(away, normalOf(id, planes.tilt))) }
}

/** Leaves the images where they are in the patient when another volume comes, whose middle may lie elsewhere. */
export function planesIn(grid: VolumeGrid, before: VolumeGrid, planes: ThreePlanes): ThreePlanes {
  const middle = middleOf(before)
  const ways = PLANE_ORDER.map((id) => [planes.position[id] - middle[AXIS_OF[id]], normalOf(id, planes.tilt)] as const)
  return throughPoint(planes, along(middle, ...ways), grid)
}

export function visiblePlanes({ visible, position, tilt }: ThreePlanes, grid: VolumeGrid): readonly Plane[] {
  const middle = middleOf(grid)
  return PLANE_ORDER.filter((id) => visible[id]).map((id) => {
    const normal = normalOf(id, tilt)
    return { normal, origin: along(middle, [position[id] - middle[AXIS_OF[id]], normal]) }
  })
}
