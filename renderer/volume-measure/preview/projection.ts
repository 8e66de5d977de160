/** Projects lesions onto the 3-D view. Points of a lesion are in mm along the columns, rows and slices of its stack. */
import { cross, dot, scaled, turned, unit, type Vector3 } from '#shared/geometry/vectors.ts'
import type { Surface } from '../../../workers/lesions/body/surface.ts'
import type { StackAxes } from '../body/stack-axes.ts'

/** The directions in the patient that point to the right and up in the view. Their length is 1. */
export type Eye = { readonly right: Vector3; readonly up: Vector3 }

const FRONT: Eye = { right: [1, 0, 0], up: [0, 0, 1] }

/** Turns the lesion to the right and towards the viewer. */
export function turnedBy({ right, up }: Eye, toRight: number, toViewer: number): Eye {
  const side = turned(right, up, -toRight)
  return { right: side, up: turned(up, side, -toViewer) }
}

/**
 * The first view is from the front, a little from the left and from above. It shows both the slices and the height of a
 * lesion.
 */
export const FIRST_EYE = turnedBy(FRONT, 0.6, 0.45)

/** Each axis of the stack as it appears in the view: to the right, up and towards the viewer. */
export type Projection = readonly [column: Vector3, row: Vector3, slice: Vector3]

export function projectionOf({ right, up }: Eye, { column, row, slice }: StackAxes): Projection {
  const near = cross(right, up)
  const seen = (step: Vector3): Vector3 => [right, up, near].map((way) => dot(step, way)) as unknown as Vector3
  // Heights are measured at right angles to the slices. With a tilted gantry, the way to a slice at that height is longer.
  const height = Math.abs(dot(slice, unit(cross(column, row))))
  return [seen(unit(column)), seen(unit(row)), seen(scaled(slice, 1 / height))]
}

/** How far outlines are turned from where their slices are seen as on the image, in radians about the horizontal and the vertical axis. */
export type Tilt = readonly [aboutHorizontal: number, aboutVertical: number]

export const FIRST_TILT: Tilt = [-0.45, 0.6]

export const tiltedBy = ([aboutHorizontal, aboutVertical]: Tilt, toRight: number, toViewer: number): Tilt =>
  [aboutHorizontal + toViewer, aboutVertical + toRight]

export function tiltedProjection([aboutHorizontal, aboutVertical]: Tilt): Projection {
  const [sinH, cosH, sinV, cosV] = [Math.sin(aboutHorizontal), Math.cos(aboutHorizontal), Math.sin(aboutVertical), Math.cos(aboutVertical)]
  return [[cosV, -sinV * sinH, -sinV * cosH], [0, -cosH, sinH], [sinV, cosV * sinH, cosV * cosH]]
}

export const seenAt = (projection: Projection, [x, y, z]: Vector3): Vector3 =>
  [0, 1, 2].map((part) => x * projection[0][part]! + y * projection[1][part]! + z * projection[2][part]!) as unknown as Vector3

/**
 * Answers the index of the surface that is in front at a point of the view, or undefined if there is none. The point is
 * in mm.
 */
export function surfaceAt(surfaces: readonly Surface[], projection: Projection, x: number, y: number): number | undefined {
  let [nearest, found] = [-Infinity, -1]
  for (const [index, { points, triangles }] of surfaces.entries()) {
    const seen = new Float32Array(points.length)
    for (let at = 0; at < points.length; at += 3) {
      for (let part = 0; part < 3; part++) {
        seen[at + part] = points[at]! * projection[0][part]! + points[at + 1]! * projection[1][part]! + points[at + 2]! * projection[2][part]!
      }
    }
    for (let at = 0; at < triangles.length; at += 3) {
      const [a, b, c] = [triangles[at]! * 3, triangles[at + 1]! * 3, triangles[at + 2]! * 3]
      const side = (from: number, to: number) => (seen[to]! - seen[from]!) * (y - seen[from + 1]!) - (seen[to + 1]! - seen[from + 1]!) * (x - seen[from]!)
      const [ab, bc, ca] = [side(a, b), side(b, c), side(c, a)]
      if (!(ab >= 0 && bc >= 0 && ca >= 0) && !(ab <= 0 && bc <= 0 && ca <= 0)) continue
      const near = Math.max(seen[a + 2]!, seen[b + 2]!, seen[c + 2]!)
      if (near <= nearest) continue
      nearest = near
      found = index
    }
  }
  return found < 0 ? undefined : found
}
