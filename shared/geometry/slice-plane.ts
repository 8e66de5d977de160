/** The plane of an image, derived from its record alone. Distances are in mm. */
import type { InstanceRecord, Vector3 } from '../images/instance-record.ts'
import { cross, dot, lengthOf, minus, scaled } from './vectors.ts'

type PlacedImage = Pick<InstanceRecord, 'imagePositionPatient' | 'imageOrientationPatient'>
export type InstancePlane = { readonly ipp: Vector3; readonly normal: Vector3 }

/**
 * Planes count as parallel up to an angle of about 11.5 degrees. That is far more than slices of one volume may differ:
 * series of one examination are hardly ever angled quite alike, and are still to be scrolled side by side.
 */
const PARALLEL_TOLERANCE = 0.02

/** Directions whose cross product is shorter than this span no plane. */
const SHORTEST_NORMAL = 1e-8

/** The directions along a row and along a column, as Image Orientation (Patient) states them. */
export function directionsOf(orientation: readonly number[]): readonly [row: Vector3, column: Vector3] {
  const [rx, ry, rz, cx, cy, cz] = orientation as [number, number, number, number, number, number]
  return [[rx, ry, rz], [cx, cy, cz]]
}

/**
 * The normal of an image's plane, of length 1: row direction × column direction. Answers undefined where the two span
 * no plane.
 */
export function planeNormalFromIop(orientation: readonly number[]): Vector3 | undefined {
  const normal = cross(...directionsOf(orientation))
  const length = lengthOf(normal)
  return length >= SHORTEST_NORMAL && length < Infinity ? scaled(normal, 1 / length) : undefined
}

export function getInstancePlane({ imagePositionPatient: ipp, imageOrientationPatient: iop }: PlacedImage): InstancePlane | undefined {
  const normal = ipp && iop && planeNormalFromIop(iop)
  return normal && { ipp, normal }
}

/** Whether the record states a whole position and orientation that are possible. */
export function hasValidPlaneGeometry(image: PlacedImage): boolean {
  return hasUsableVolumeGeometry(image) && getInstancePlane(image) !== undefined
}

/** Whether the record says where the slice lies, which a volume has to know of each slice. */
export function hasUsableVolumeGeometry({ imagePositionPatient: ipp, imageOrientationPatient: iop }: PlacedImage): boolean {
  return ipp !== undefined && iop !== undefined && ipp.length >= 3 && iop.length >= 6 && ipp.every(Number.isFinite) && iop.every(Number.isFinite)
}

/** Planes whose normals point opposite ways are parallel, too. */
export function planesParallel(a: Vector3, b: Vector3): boolean {
  return 1 - Math.abs(dot(a, b)) < PARALLEL_TOLERANCE
}

export function signedDistanceToPlane(point: Vector3, planePoint: Vector3, normal: Vector3): number {
  return dot(minus(point, planePoint), normal)
}
