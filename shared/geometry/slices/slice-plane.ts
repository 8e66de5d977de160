/** The plane of an image, derived from its record alone. Distances are in mm. */
import type { InstanceRecord } from '../../images/instance-record.ts'
import type { InstancePlane } from '../planes.ts'
import { cross, lengthOf, scaled, type Vector3 } from '../vectors.ts'

type PlacedImage = Pick<InstanceRecord, 'imagePositionPatient' | 'imageOrientationPatient'>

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
