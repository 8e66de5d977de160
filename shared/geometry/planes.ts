/** How planes lie to each other in the patient. Distances are in mm. */
import { along, cross, dot, scaled, type Vector3 } from './vectors.ts'

/** A plane through the position of an image. The normal has the length 1. */
export type InstancePlane = { readonly ipp: Vector3; readonly normal: Vector3 }

/**
 * Planes count as parallel up to an angle of about 11.5 degrees. That is far more than slices of one volume may differ:
 * series of one examination are hardly ever angled quite alike, and are still to be scrolled side by side.
 */
const PARALLEL_TOLERANCE = 0.02

/** Planes whose normals point opposite ways are parallel, too. */
export function planesParallel(a: Vector3, b: Vector3): boolean {
  return 1 - Math.abs(dot(a, b)) < PARALLEL_TOLERANCE
}

/** Planes that are turned by no more than 36 degrees show much the same, as the blocks through the discs of a spine do beside a straight stack. */
const ALIKE_COSINE = Math.cos(Math.PI / 5)

/** Whether slices of one direction can be compared with those of the other, side by side. */
export const liesAlike = (a: Vector3, b: Vector3): boolean => Math.abs(dot(a, b)) > ALIKE_COSINE

/**
 * The line in which two planes cross: its point nearest to the origin, and its direction of length 1. Parallel planes
 * have none.
 */
export function crossingOf(a: InstancePlane, b: InstancePlane): { readonly point: Vector3; readonly direction: Vector3 } | undefined {
  if (planesParallel(a.normal, b.normal)) return undefined
  const way = cross(a.normal, b.normal)
  const square = dot(way, way)
  return {
    point: along([0, 0, 0], [dot(a.normal, a.ipp) / square, cross(b.normal, way)], [dot(b.normal, b.ipp) / square, cross(way, a.normal)]),
    direction: scaled(way, 1 / Math.sqrt(square)),
  }
}
