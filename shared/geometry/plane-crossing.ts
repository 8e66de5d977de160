import type { Vector3 } from '../images/instance-record.ts'
import type { InstancePlane } from './slice-plane.ts'
import { along, cross, dot } from './vectors.ts'

/** The square of the sine of the smallest angle at which the line between two planes can still be computed. */
const SMALLEST = 1e-12

/**
 * The line in which two planes cross: its point nearest to the origin, and its direction of length 1. Parallel planes
 * have none.
 */
export function crossingOf(a: InstancePlane, b: InstancePlane): { readonly point: Vector3; readonly direction: Vector3 } | undefined {
  const way = cross(a.normal, b.normal)
  const square = dot(way, way)
  if (!(square >= SMALLEST)) return undefined
  const origin: Vector3 = [0, 0, 0]
  return {
    point: along(origin, [dot(a.normal, a.ipp) / square, cross(b.normal, way)], [dot(b.normal, b.ipp) / square, cross(way, a.normal)]),
    direction: along(origin, [1 / Math.sqrt(square), way]),
  }
}
