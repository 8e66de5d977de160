/** Solid shapes. Each is a function that answers how many millimetres a point lies outside of it; inside, the number is negative. */

type Point = readonly [x: number, y: number, z: number]
export type Shape = (x: number, y: number, z: number) => number

export const ellipsoid = ([cx, cy, cz]: Point, [rx, ry, rz]: Point): Shape => {
  const least = Math.min(rx, ry, rz)
  return (x, y, z) => (Math.hypot((x - cx) / rx, (y - cy) / ry, (z - cz) / rz) - 1) * least
}

/** A rod with round ends. */
export const rod = ([ax, ay, az]: Point, [bx, by, bz]: Point, radius: number): Shape => {
  const [dx, dy, dz] = [bx - ax, by - ay, bz - az]
  const square = dx * dx + dy * dy + dz * dz
  return (x, y, z) => {
    const along = Math.min(1, Math.max(0, ((x - ax) * dx + (y - ay) * dy + (z - az) * dz) / square))
    return Math.hypot(x - ax - dx * along, y - ay - dy * along, z - az - dz * along) - radius
  }
}

/** The shape on one side of the body and its mirror image on the other. */
export const bothSides = (shape: Shape): Shape => (x, y, z) => shape(Math.abs(x), y, z)

/** The union of the shapes. Where two of them meet, the edge is rounded over the width of the seam. */
export const joined = (seam: number, ...shapes: readonly Shape[]): Shape => (x, y, z) => {
  let all = Infinity
  for (const shape of shapes) {
    const one = shape(x, y, z)
    const near = Math.max(0, seam - Math.abs(all - one)) / seam
    all = Math.min(all, one) - (all === Infinity ? 0 : (near * near * seam) / 4)
  }
  return all
}

export const without = (shape: Shape, ...holes: readonly Shape[]): Shape => (x, y, z) =>
  Math.max(shape(x, y, z), ...holes.map((hole) => -hole(x, y, z)))

function hash(x: number, y: number, z: number): number {
  let value = Math.imul(x, 374_761_393) ^ Math.imul(y, 668_265_263) ^ Math.imul(z, 2_147_483_647)
  value = Math.imul(value ^ (value >>> 13), 1_274_126_177)
  return ((value ^ (value >>> 16)) >>> 0) / 2 ** 31 - 1
}

const ease = (value: number) => value * value * (3 - 2 * value)
const between = (a: number, b: number, share: number) => a + (b - a) * share

/** Smooth noise from -1 to 1, with hills about two units apart. It is the same in every run. */
export function hills(x: number, y: number, z: number): number {
  const [left, front, low] = [Math.floor(x), Math.floor(y), Math.floor(z)]
  const [u, v, w] = [ease(x - left), ease(y - front), ease(z - low)]
  const row = (dy: number, dz: number) => between(hash(left, front + dy, low + dz), hash(left + 1, front + dy, low + dz), u)
  return between(between(row(0, 0), row(1, 0), v), between(row(0, 1), row(1, 1), v), w)
}
