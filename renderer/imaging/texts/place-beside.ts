/** Finds a place for a text that belongs to a drawing, such that nobody takes the text for that of another drawing. */
import { boxAround, boxAt, centreOf, isInside, overlap, type Box } from '#shared/geometry/box.ts'
import { pointOn, sharesWithin, type Line } from '#shared/geometry/clip-line.ts'
import { distanceInView, type Point, type Size } from '#shared/geometry/view-place.ts'
import { cross, distanceTo, surrounds, wayTo } from './drawn-lines.ts'

/** What a text belongs to. */
export type Owner = {
  /** What can be seen of its lines. */
  readonly lines: readonly Line[]
  /** The part that the text stands beside if it can, such as the tail of an arrow. Absent where that is the whole. */
  readonly at?: Box
}

/** What a text must keep clear of. */
export type Surroundings = {
  /** Whatever lies on top of the image and its drawings, and would hide the text. */
  readonly covers: readonly Box[]
  readonly texts: readonly Box[]
  /** The lines of each other drawing. */
  readonly drawings: readonly (readonly Line[])[]
  /** What other drawings enclose. */
  readonly regions: readonly (readonly Point[])[]
}

const GAP = 8

/** Whether nobody can take the text for that of another drawing, since all others are clearly further away. */
export function isClearlyOf(own: readonly Line[], text: Box, { drawings, regions }: Pick<Surroundings, 'drawings' | 'regions'>): boolean {
  const clear = 1.5 * Math.max(GAP / 2, distanceTo(own, text)) + 3
  if (drawings.some((other) => distanceTo(other, text, clear) < clear)) return false
  // A text that touches its drawing with a corner seems to belong to what its middle is nearer to.
  const middle = boxAt(centreOf(text), { width: 0, height: 0 })
  const fromMiddle = distanceTo(own, middle)
  return drawings.every((other) => distanceTo(other, middle, fromMiddle) >= fromMiddle) && !isInForeign(own, text, regions)
}

/** Whether the text stands in a region to which its own drawing does not reach. Everybody would take it for the values of that region. */
const isInForeign = (own: readonly Line[], text: Box, regions: Surroundings['regions']) =>
  regions.some((region) => surrounds(region, centreOf(text)) && !own.some(([point]) => surrounds(region, point)))

const within = (value: number, from: number, to: number) => Math.max(from, Math.min(value, to))

/** Right of the shape, left of it, below and above. */
function placesAround(shape: Box, { width, height }: Size, room: Box): readonly Box[] {
  const y = within(shape.y + (shape.height - height) / 2, room.y, room.y + room.height - height)
  const x = within(shape.x + (shape.width - width) / 2, room.x, room.x + room.width - width)
  const corners = [[shape.x + shape.width + GAP, y], [shape.x - GAP - width, y], [x, shape.y + shape.height + GAP], [x, shape.y - GAP - height]] as const
  return corners.map(([left, top]) => ({ x: left, y: top, width, height }))
}

const DIRECTIONS: readonly Point[] = [[1, 0], [-1, 0], [0, 1], [0, -1], [1, 1], [-1, 1], [1, -1], [-1, -1]]

/** Of a line with many points, the places around some are enough. */
const MOST_ANCHORS = 16

/** Places around the ends and middles of the lines. First come those that hide nothing between the lines, and of these the ones near the usual place. */
function placesAlong(lines: readonly Line[], { width, height }: Size, away: number): readonly Box[] {
  const shape = boxAround(lines.flat())
  const usual: Point = [shape.x + shape.width, shape.y + shape.height / 2]
  const points = lines.flatMap((line) => [line[0], pointOn(line, 0.5), line[1]])
  const step = Math.ceil(points.length / MOST_ANCHORS)
  const places = points.filter((_, index) => index % step === 0)
    .toSorted((a, b) => distanceInView(a, usual) - distanceInView(b, usual))
    .flatMap(([x, y]) => DIRECTIONS.map(([right, down]) => {
      const reach = right && down ? away * Math.SQRT1_2 : away
      return boxAt([x + right * (reach + width / 2), y + down * (reach + height / 2)], { width, height })
    }))
  return [...places.filter((place) => !overlap(shape, place)), ...places.filter((place) => overlap(shape, place))]
}

/** The item that costs least, if any costs less than the limit. */
function cheapest<Item>(items: Iterable<Item>, costOf: (item: Item, limit: number) => number, limit = Infinity): Item | undefined {
  let best: Item | undefined
  let least = limit
  for (const item of items) {
    const cost = costOf(item, least)
    if (cost < least) [best, least] = [item, cost]
  }
  return best
}

/** What is this far from a text has nothing to do with it. */
const FAR = 5 * GAP
/** A line that leads from a text to its drawing must be this long to be noticed. */
const LEAST_WAY = 2 * GAP
/** It is as bad if such a line crosses something as if it were this much longer. */
const CROSSING = 100
/** So many of the nearest places are tried for such a text. */
const MOST_TRIED = 100

/** Finds a place for a text of this size in the first of the rooms, and in another one only where all places there are taken. There may be none. */
export type Rule = (owner: Owner, size: Size, rooms: readonly Box[], around: Surroundings) => Box | undefined

/** The place is on the right of the drawing, on the left, below or above, or else beside one of its lines. Nobody can mistake it there. */
export const placeBeside: Rule = ({ lines, at = boxAround(lines.flat()) }, size, rooms, { covers, texts, drawings, regions }) => {
  const taken = [...covers, ...texts]
  const shape = boxAround(lines.flat())
  const reach = Math.max(size.width, size.height) + FAR
  const near = { x: shape.x - reach, y: shape.y - reach, width: shape.width + 2 * reach, height: shape.height + 2 * reach }
  const neighbours = drawings.filter((other) => distanceTo(other, near, 1) === 0)
  for (const room of rooms) {
    const isFree = (place: Box) =>
      isInside(place, room) && !taken.some((other) => overlap(place, other)) && distanceTo(lines, place, GAP / 2) >= GAP / 2
    const isOwn = (place: Box) => isClearlyOf(lines, place, { drawings: neighbours, regions })
    const usual = placesAround(at, size, room).find((place) => isFree(place) && isOwn(place))
    const place = usual ?? cheapest(placesAlong(lines, size, GAP).filter(isFree), (along, limit) => {
      const crowd = (overlap(shape, along) ? FAR : 0) - Math.min(FAR, ...neighbours.map((other) => distanceTo(other, along, FAR)))
      return crowd < limit && isOwn(along) ? crowd : Infinity
    })
    if (place) return place
  }
  return undefined
}

/** The place is further away, on no line, and a short line can lead from there to the drawing. */
const apart = (gap: number): Rule => ({ lines }, size, rooms, { covers, texts, drawings, regions }) => {
  const taken = [...covers, ...texts]
  for (const room of rooms) {
    const place = cheapest(freePlaces(boxAround(lines.flat()), size, room, taken, drawings.flat(), gap), (free, limit) => {
      const length = distanceTo(lines, free, limit)
      if (length >= limit || length < LEAST_WAY || isInForeign(lines, free, regions)) return Infinity
      const way = wayTo(lines, free)
      const crossed = drawings.filter((other) => other.some((line) => cross(way, line)) || distanceTo(other, free, length) < length)
      return length + CROSSING * (crossed.length + taken.filter((other) => sharesWithin(way, other)).length)
    })
    if (place) return place
  }
  return undefined
}

export const placeApart = apart(GAP)
/** The same, but the text may all but touch the lines of others. */
export const placeClosely = apart(1)

/** The place is wherever the text can be read. Two texts that meet can be pulled apart by hand, but not what covers them. */
export const placeAnywhere: Rule = ({ lines, at = boxAround(lines.flat()) }, size, rooms, { covers, texts }) => {
  for (const others of [[...covers, ...texts], covers]) {
    for (const room of rooms) {
      const place = nearestClear(placesAround(at, size, room), room, others)
      if (place) return place
    }
  }
  return undefined
}

const SQUARE = GAP

/** The places nearest to the shape where a text is clear of the boxes and keeps off the lines. The room is searched square by square. */
function freePlaces(shape: Box, { width, height }: Size, room: Box, boxes: readonly Box[], lines: readonly Line[], gap: number): readonly Box[] {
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
  const [left, top] = [Math.floor((shape.x - room.x) / SQUARE) - wide, Math.floor((shape.y - room.y) / SQUARE) - high]
  const [right, bottom] = [Math.ceil((shape.x + shape.width - room.x) / SQUARE), Math.ceil((shape.y + shape.height - room.y) / SQUARE)]
  for (let away = 0; away < Math.max(columns, rows) && free.length < MOST_TRIED; away += 2) {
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
function nearestClear(wanted: readonly Box[], room: Box, others: readonly Box[]): Box | undefined {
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
