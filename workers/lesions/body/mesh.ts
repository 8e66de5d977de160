/**
 * Computes figures of a surface made of triangles. Each triangle is three indices of points, and each point three
 * coordinates.
 */
import { cross, dot, lengthOf, minus, type Vector3 } from '#shared/geometry/vectors.ts'

const EVENINGS = 4

/** The normals have the length 1 and point to the side from which the corners of the triangles run anticlockwise. */
export function normalsOf(points: Float32Array, triangles: Uint32Array): Float32Array<ArrayBuffer> {
  const normals = new Float32Array(points.length)
  for (let at = 0; at < triangles.length; at += 3) {
    const [a, b, c] = [triangles[at]! * 3, triangles[at + 1]! * 3, triangles[at + 2]! * 3]
    const [ux, uy, uz] = [points[b]! - points[a]!, points[b + 1]! - points[a + 1]!, points[b + 2]! - points[a + 2]!]
    const [vx, vy, vz] = [points[c]! - points[a]!, points[c + 1]! - points[a + 1]!, points[c + 2]! - points[a + 2]!]
    for (const corner of [a, b, c]) {
      normals[corner]! += uy * vz - uz * vy
      normals[corner + 1]! += uz * vx - ux * vz
      normals[corner + 2]! += ux * vy - uy * vx
    }
  }
  return ofLengthOne(normals)
}

/** Makes neighbouring normals more alike, so that light does not show the small steps that a surface made of voxels has. */
export function evened(normals: Float32Array<ArrayBuffer>, triangles: Uint32Array): Float32Array<ArrayBuffer> {
  let before = normals
  for (let time = 0; time < EVENINGS; time++) {
    const after = new Float32Array(before.length)
    for (let at = 0; at < triangles.length; at += 3) {
      const corners = [triangles[at]! * 3, triangles[at + 1]! * 3, triangles[at + 2]! * 3] as const
      for (let axis = 0; axis < 3; axis++) {
        const sum = before[corners[0] + axis]! + before[corners[1] + axis]! + before[corners[2] + axis]!
        for (const corner of corners) after[corner + axis]! += sum
      }
    }
    before = ofLengthOne(after)
  }
  return before
}

function ofLengthOne(normals: Float32Array<ArrayBuffer>): Float32Array<ArrayBuffer> {
  for (let at = 0; at < normals.length; at += 3) {
    const length = Math.hypot(normals[at]!, normals[at + 1]!, normals[at + 2]!) || 1
    for (let axis = 0; axis < 3; axis++) normals[at + axis]! /= length
  }
  return normals
}

/** `volume` is in mm³ and `area` in mm². */
export function sizeOf(points: Float32Array, triangles: Uint32Array): { volume: number; area: number } {
  let [volume, area] = [0, 0]
  // Coordinates are taken relative to a point of the surface. Relative to the far corner of the stack, they would be so
  // large that digits get lost.
  const pointAt = (index: number): Vector3 => [points[index * 3]! - points[0]!, points[index * 3 + 1]! - points[1]!, points[index * 3 + 2]! - points[2]!]
  for (let at = 0; at < triangles.length; at += 3) {
    const [a, b, c] = [pointAt(triangles[at]!), pointAt(triangles[at + 1]!), pointAt(triangles[at + 2]!)]
    const across = cross(minus(b, a), minus(c, a))
    volume += dot(a, across) / 6
    area += lengthOf(across) / 2
  }
  return { volume, area }
}
