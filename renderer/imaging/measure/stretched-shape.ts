/** What becomes of a rectangle or an ellipse when one of its points is moved. Its sides or axes keep their directions. */
import { along, cross, dot, lengthOf, midpoint, minus, unit, type Vector3 } from '#shared/geometry/vectors.ts'

/** A direction that lies on the plane of the shape, and one at a right angle to that plane. */
type Plane = { readonly up: Vector3; readonly normal: Vector3 }

export type FourPoints = readonly [Vector3, Vector3, Vector3, Vector3]

/** Two directions of the shape. One without a length follows from the other, and that of a shape without any size from the plane. */
function directionsOf(across: Vector3, down: Vector3, { up, normal }: Plane): readonly [Vector3, Vector3] {
  const way = lengthOf(down) > 0 ? unit(down) : lengthOf(across) > 0 ? cross(unit(across), normal) : up
  return [lengthOf(across) > 0 ? unit(across) : cross(way, normal), way]
}

/** Takes the corners row by row. The one opposite to the moved corner stays. */
export function stretchedRectangle(corners: FourPoints, moved: number, to: Vector3, plane: Plane): Vector3[] {
  const [first, inRow, inColumn] = corners
  const [across, down] = directionsOf(minus(inRow, first), minus(inColumn, first), plane)
  const fixed = 3 - moved
  const way = minus(to, corners[fixed]!)
  // A corner's number says by its two bits in which column and in which row it lies.
  return corners.map((_, corner) => along(
    corners[fixed]!, [(corner ^ fixed) & 1 ? dot(way, across) : 0, across], [(corner ^ fixed) & 2 ? dot(way, down) : 0, down],
  ))
}

/**
 * Takes both ends of the one axis, then both of the other, as they were before the movement. The middle stays. The axis
 * whose end is moved follows the hand, and the other one grows as far as the hand goes along it.
 */
export function stretchedEllipse(ends: FourPoints, moved: number, to: Vector3, plane: Plane): Vector3[] {
  const [lower, upper, left, right] = ends
  const centre = midpoint(left, right)
  const [across, down] = directionsOf(minus(right, left), minus(upper, lower), plane)
  const [toHand, way] = [minus(to, centre), minus(to, ends[moved]!)]
  const isUpright = moved < 2
  const height = Math.abs(isUpright ? dot(toHand, down) : lengthOf(minus(upper, lower)) / 2 + dot(way, down))
  const width = Math.abs(isUpright ? lengthOf(minus(right, left)) / 2 + dot(way, across) : dot(toHand, across))
  return [along(centre, [-height, down]), along(centre, [height, down]), along(centre, [-width, across]), along(centre, [width, across])]
}
