export type Vector3 = readonly [number, number, number]

export const dot = (a: Vector3, b: Vector3): number => a[0] * b[0] + a[1] * b[1] + a[2] * b[2]

export const minus = (a: Vector3, b: Vector3): Vector3 => [a[0] - b[0], a[1] - b[1], a[2] - b[2]]

export const cross = (a: Vector3, b: Vector3): Vector3 => [a[1] * b[2] - a[2] * b[1], a[2] * b[0] - a[0] * b[2], a[0] * b[1] - a[1] * b[0]]

export const scaled = (vector: Vector3, factor: number): Vector3 => along([0, 0, 0], [factor, vector])

export const lengthOf = (vector: Vector3): number => Math.sqrt(dot(vector, vector))

export const distanceBetween = (a: Vector3, b: Vector3): number => lengthOf(minus(a, b))

export const midpoint = (a: Vector3, b: Vector3): Vector3 => [(a[0] + b[0]) / 2, (a[1] + b[1]) / 2, (a[2] + b[2]) / 2]

/** The length of a line that leads through all points. */
export const pathLength = (points: readonly Vector3[]): number =>
  points.slice(1).reduce((sum, point, index) => sum + distanceBetween(points[index]!, point), 0)

/** The vector of length 1 in the same direction. A vector without a length stays as it is. */
export const unit = (vector: Vector3): Vector3 => scaled(vector, 1 / (lengthOf(vector) || 1))

/** The point that is reached from `start` by going the given distance along each direction. */
export function along(start: Vector3, ...ways: readonly (readonly [distance: number, direction: Vector3])[]): Vector3 {
  let [x, y, z] = start
  for (const [distance, direction] of ways) {
    x += distance * direction[0]
    y += distance * direction[1]
    z += distance * direction[2]
  }
  return [x, y, z]
}

/** Turns a vector round an axis of length 1, in the direction in which a right hand's fingers curl about its thumb. */
export function turned(vector: Vector3, axis: Vector3, radians: number): Vector3 {
  const [cosine, sine] = [Math.cos(radians), Math.sin(radians)]
  return along([0, 0, 0], [cosine, vector], [sine, cross(axis, vector)], [(1 - cosine) * dot(axis, vector), axis])
}
