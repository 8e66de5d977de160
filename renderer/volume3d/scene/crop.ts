/** The crop box: only what lies inside is seen of the volume. */
import { midpoint, type Vector3 } from '#shared/geometry/vectors.ts'
import type { Point, Size } from '#shared/geometry/view-place.ts'
import type { CropBox } from './volume-scene.ts'

/** The six faces of the box. `axis` is one of the volume's three directions, `end` the first or the second face along it. */
export const FACES = [0, 1, 2].flatMap((axis) => [0, 1].map((end) => ({ axis: axis as 0 | 1 | 2, end: end as 0 | 1 })))
export type Face = (typeof FACES)[number]

const LEAST_THICKNESS = 0.02

const withPart = (point: Vector3, axis: number, part: number) => point.map((each, at) => (at === axis ? part : each)) as unknown as Vector3

export function faceMiddle([from, to]: CropBox, { axis, end }: Face): Vector3 {
  return withPart(midpoint(from, to), axis, [from, to][end]![axis])
}

export function withFaceAt([from, to]: CropBox, { axis, end }: Face, share: number): CropBox {
  if (end === 0) return [withPart(from, axis, Math.min(to[axis] - LEAST_THICKNESS, Math.max(0, share))), to]
  return [from, withPart(to, axis, Math.max(from[axis] + LEAST_THICKNESS, Math.min(1, share)))]
}

const LEAST_WAY_PX = 24

/** Whether the hand can follow a line on the view. One that points almost straight at the viewer is too short for that. */
export const canFollow = ([fromX, fromY]: Point, [toX, toY]: Point) => Math.hypot(toX - fromX, toY - fromY) >= LEAST_WAY_PX

/** How far a movement of the hand leads along a line on the view; 1 is the whole length of the line. */
export function shareAlong(from: Point, to: Point, [x, y]: Point): number {
  const [wayX, wayY] = [to[0] - from[0], to[1] - from[1]]
  return canFollow(from, to) ? (x * wayX + y * wayY) / (wayX ** 2 + wayY ** 2) : 0
}

const HANDLE_ROOM_PX = 12

/** The place of a handle: on its face or, where that lies at the edge of the view or beyond it, as near to it as the hand can reach. */
export function withinReach([x, y]: Point, { width, height }: Size): Point {
  const within = (at: number, side: number) => Math.max(HANDLE_ROOM_PX, Math.min(side - HANDLE_ROOM_PX, at))
  return [within(x, width), within(y, height)]
}

export function edgesOf([from, to]: CropBox): readonly (readonly [Vector3, Vector3])[] {
  const corner = (x: number, y: number, z: number): Vector3 => [[from, to][x]![0], [from, to][y]![1], [from, to][z]![2]]
  const pairs = [[0, 0], [0, 1], [1, 0], [1, 1]] as const
  return pairs.flatMap(([a, b]) => [
    [corner(0, a, b), corner(1, a, b)] as const, [corner(a, 0, b), corner(a, 1, b)] as const, [corner(a, b, 0), corner(a, b, 1)] as const,
  ])
}
