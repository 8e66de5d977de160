import type { Point, Size } from './view-place.ts'

/** A rectangle in a view, in px from its upper left corner. */
export type Box = Size & { readonly x: number; readonly y: number }

export const overlap = (a: Box, b: Box): boolean => a.x < b.x + b.width && b.x < a.x + a.width && a.y < b.y + b.height && b.y < a.y + a.height

export const isInside = (a: Box, room: Box): boolean =>
  a.x >= room.x && a.y >= room.y && a.x + a.width <= room.x + room.width && a.y + a.height <= room.y + room.height

export const centreOf = ({ x, y, width, height }: Box): Point => [x + width / 2, y + height / 2]

export const boxAt = ([x, y]: Point, { width, height }: Size): Box => ({ x: x - width / 2, y: y - height / 2, width, height })

export function boxAround(points: readonly Point[]): Box {
  const [xs, ys] = [points.map(([x]) => x), points.map(([, y]) => y)]
  const [x, y] = [Math.min(...xs), Math.min(...ys)]
  return { x, y, width: Math.max(...xs) - x, height: Math.max(...ys) - y }
}
