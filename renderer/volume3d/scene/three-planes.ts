/** Three images laid through an MR volume: each moves along its own line, all turn together about the middle. */
import { toRadians } from '#shared/geometry/angles.ts'
import { along, dot, turned, type Vector3 } from '#shared/geometry/vectors.ts'
import { middleOf, reachOf, type VolumeGrid } from '#shared/geometry/volume-grid.ts'
import type { Plane as Place } from '../../../workers/volume3d/messages.ts'

export const PLANE_ORDER = ['axial', 'coronal', 'sagittal'] as const
export type PlaneId = (typeof PLANE_ORDER)[number]
export const TILT_AXES = ['x', 'y', 'z'] as const
type TiltAxis = (typeof TILT_AXES)[number]
export const MOST_TILT_DEG = 45

/** Of the patient. */
const AXIS_OF: Readonly<Record<PlaneId, 0 | 1 | 2>> = { sagittal: 0, coronal: 1, axial: 2 }
const AXES: readonly [Vector3, Vector3, Vector3] = [[1, 0, 0], [0, 1, 0], [0, 0, 1]]

export type ThreePlanes = {
  readonly isOn: boolean
  readonly showVolume: boolean
  readonly visible: Readonly<Record<PlaneId, boolean>>
  /** In mm along its axis of the patient, on the line through the volume's middle. */
  readonly position: Readonly<Record<PlaneId, number>>
  /** In degrees. */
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

/** As far as the volume reaches. */
export function rangeOf(id: PlaneId, { tilt }: ThreePlanes, grid: VolumeGrid): { readonly min: number; readonly max: number } {
  const normal = normalOf(id, tilt)
  // Of the box along the patient's axes that holds the volume.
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

/** All three pass through it. */
export function throughPoint(planes: ThreePlanes, point: Vector3, grid: VolumeGrid): ThreePlanes {
  const middle = middleOf(grid)
  const away = along(point, [-1, middle])
  return { ...planes, position: forEachPlane((id) => middle[AXIS_OF[id]] + dot(away, normalOf(id, planes.tilt))) }
}

/** The same images in another volume, whose middle may lie elsewhere. */
export function planesIn(grid: VolumeGrid, before: VolumeGrid, planes: ThreePlanes): ThreePlanes {
  const middle = middleOf(before)
  const ways = PLANE_ORDER.map((id) => [planes.position[id] - middle[AXIS_OF[id]], normalOf(id, planes.tilt)] as const)
  return throughPoint(planes, along(middle, ...ways), grid)
}

export function placesOf({ visible, position, tilt }: ThreePlanes, grid: VolumeGrid): readonly Place[] {
  const middle = middleOf(grid)
  return PLANE_ORDER.filter((id) => visible[id]).map((id) => {
    const normal = normalOf(id, tilt)
    return { normal, origin: along(middle, [position[id] - middle[AXIS_OF[id]], normal]) }
  })
}
