/** Finds places in a cell where a text fits in between other things. */
import { isInside, overlap, type Box } from '#shared/geometry/box.ts'
import { pointOn, type Line } from '#shared/geometry/clip-line.ts'
import { distanceInView, type Size } from '#shared/geometry/view-place.ts'

/** The room is searched in squares of this size. */
const SQUARE = 8

/** So many places are enough to choose from. */
const ENOUGH = 40

/** The places nearest to the shape where a text is clear of the boxes and keeps off the lines. */
export function freePlaces(shape: Box, { width, height }: Size, room: Box, boxes: readonly Box[], lines: readonly Line[], gap: number): readonly Box[] {
  const [columns, rows] = [Math.floor(room.width / SQUARE), Math.floor(room.height / SQUARE)]
  const taken = new Uint8Array(columns * rows)
  const take = (left: number, top: number, right: number, bottom: number) => {
    const [first, last] = [Math.max(0, Math.floor((left - room.x) / SQUARE)), Math.min(columns, Math.ceil((right - room.x) / SQUARE))]
    const end = Math.min(rows, Math.ceil((bottom - room.y) / SQUARE))
    for (let row = Math.max(0, Math.floor((top - room.y) / SQUARE)); row < end; row++) if (first < last) taken.fill(1, row * columns + first, row * columns + last)
  }
  for (const box of boxes) take(box.x, box.y, box.x + box.width, box.y + box.height)
  for (const line of lines) {
    const steps = Math.ceil(distanceInView(...line) / SQUARE) || 1
    for (let step = 0; step <= steps; step++) {
      const [x, y] = pointOn(line, step / steps)
      take(x - gap, y - gap, x + gap, y + gap)
    }
  }
  const [wide, high] = [Math.ceil(width / SQUARE), Math.ceil(height / SQUARE)]
  const isFree = (column: number, row: number) => {
    if (column < 0 || row < 0 || column + wide > columns || row + high > rows) return false
    for (let below = row; below < row + high; below++) {
      for (let right = column; right < column + wide; right++) if (taken[below * columns + right]) return false
    }
    return true
  }
  const free: Box[] = []
  // The search goes round the shape, further away each time.
  const [left, top] = [Math.floor((shape.x - room.x) / SQUARE) - wide, Math.floor((shape.y - room.y) / SQUARE) - high]
  const [right, bottom] = [Math.ceil((shape.x + shape.width - room.x) / SQUARE), Math.ceil((shape.y + shape.height - room.y) / SQUARE)]
  for (let away = 0; away < Math.max(columns, rows) && free.length < ENOUGH; away += 2) {
    for (let row = top - away; row <= bottom + away; row++) {
      const isEdge = row === top - away || row === bottom + away
      for (let column = left - away; column <= right + away; column += isEdge ? 2 : right - left + 2 * away) {
        if (isFree(column, row)) free.push({ x: room.x + column * SQUARE, y: room.y + row * SQUARE, width, height })
      }
    }
  }
  return free
}

/** The nearest place to any of the wanted ones that is clear of the others. It touches an edge of those, or lies in line with a wanted one. */
export function nearestClear(wanted: readonly Box[], room: Box, others: readonly Box[]): Box | undefined {
  const { width, height } = wanted[0]!
  const xs = new Set([...wanted.map(({ x }) => x), room.x, room.x + room.width - width, ...others.flatMap(({ x, width: own }) => [x - width, x + own])])
  const ys = new Set([...wanted.map(({ y }) => y), room.y, room.y + room.height - height, ...others.flatMap(({ y, height: own }) => [y - height, y + own])])
  let best: Box | undefined
  let least = Infinity
  for (const x of xs) {
    for (const y of ys) {
      const away = Math.min(...wanted.map((place) => distanceInView([x, y], [place.x, place.y])))
      const place = { x, y, width, height }
      if (away < least && isInside(place, room) && !others.some((other) => overlap(place, other))) [best, least] = [place, away]
    }
  }
  return best
}

/** The place itself, or the one nearest to it where nothing hides the text. There may be none. */
export const placeNear = (place: Box, room: Box, covers: readonly Box[]): Box | undefined => nearestClear([place], room, covers)
