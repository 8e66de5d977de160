/** Moves and resizes the box in which a lesion may grow. */
import type { Box } from '../../../lesions/index.ts'
import { MIN_BOX_PX } from '../../measured/lesion-limits.ts'

/** The handles are named after the points of the compass. North is the first row. */
export const HANDLES = ['nw', 'n', 'ne', 'e', 'se', 's', 'sw', 'w'] as const
export type Handle = (typeof HANDLES)[number]

type Size = { readonly columns: number; readonly rows: number }
type Point = readonly [x: number, y: number]

export const normalizeBox = ({ x0, y0, x1, y1 }: Box): Box =>
  ({ x0: Math.min(x0, x1), y0: Math.min(y0, y1), x1: Math.max(x0, x1), y1: Math.max(y0, y1) })

export function handlePoint({ x0, y0, x1, y1 }: Box, handle: Handle): Point {
  const x = handle.includes('w') ? x0 : handle.includes('e') ? x1 : (x0 + x1) / 2
  const y = handle.includes('n') ? y0 : handle.includes('s') ? y1 : (y0 + y1) / 2
  return [x, y]
}

/** The handle that lies nearest to a place in the image, as seen on screen. */
export function nearestHandle(box: Box, place: Point, toScreen: (point: Point) => Point): Handle {
  const [x, y] = toScreen(place)
  const distanceTo = (handle: Handle) => {
    const [handleX, handleY] = toScreen(handlePoint(box, handle))
    return Math.hypot(handleX - x, handleY - y)
  }
  return HANDLES.reduce((nearest, next) => (distanceTo(next) <= distanceTo(nearest) ? next : nearest))
}

/** Keeps the box within the image. A part that is moved out of it is cut off. */
export function clampBox(box: Box, { columns, rows }: Size): Box {
  const { x0, y0, x1, y1 } = normalizeBox(box)
  return {
    x0: Math.min(Math.max(0, x0), Math.max(0, columns - MIN_BOX_PX)),
    y0: Math.min(Math.max(0, y0), Math.max(0, rows - MIN_BOX_PX)),
    x1: Math.min(Math.max(MIN_BOX_PX, x1), columns),
    y1: Math.min(Math.max(MIN_BOX_PX, y1), rows),
  }
}

/**
 * Moves one side or corner. If it is pulled past the opposite side, the box flips over. The box never gets smaller than
 * the least size.
 */
export function resizeBox(box: Box, handle: Handle, [x, y]: Point): Box {
  const { x0, y0, x1, y1 } = box
  const away = (side: number, opposite: number, towards: 1 | -1) =>
    Math.abs(side - opposite) < MIN_BOX_PX ? opposite + towards * MIN_BOX_PX : side
  return {
    x0: handle.includes('w') ? away(x, x1, -1) : x0,
    y0: handle.includes('n') ? away(y, y1, -1) : y0,
    x1: handle.includes('e') ? away(x, x0, 1) : x1,
    y1: handle.includes('s') ? away(y, y0, 1) : y1,
  }
}

export const moveBox = ({ x0, y0, x1, y1 }: Box, [x, y]: Point): Box => ({ x0: x0 + x, y0: y0 + y, x1: x1 + x, y1: y1 + y })
