/** The plane of an image, derived from its record alone. Distances are in mm. */
import type { InstanceRecord, Vector3 } from '../images/instance-record.ts'
import { planeNormalFromIop } from '../images/plane-normal.ts'
import { dot, minus } from './vectors.ts'

type PlacedImage = Pick<InstanceRecord, 'imagePositionPatient' | 'imageOrientationPatient'>
export type InstancePlane = { readonly ipp: Vector3; readonly normal: Vector3 }

/** This is the tolerance of an angle of about 11.5 degrees. */
const PARALLEL_TOLERANCE = 0.02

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
