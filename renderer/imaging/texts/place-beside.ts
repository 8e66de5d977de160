/** Finds a place for a text that belongs to a drawing, such that nobody takes the text for that of another drawing. */
import { boxAround, boxAt, centreOf, isInside, overlap, type Box } from '#shared/geometry/box.ts'
import { pointOn, sharesWithin, type Line } from '#shared/geometry/clip-line.ts'
import { distanceInView, type Point, type Size } from '#shared/geometry/view-place.ts'
import { areCrossing, distanceTo, surrounds, wayTo } from './drawn-lines.ts'
import { freePlaces, nearestClear } from './free-places.ts'

/** What a text belongs to. */
export type Owner = {
  /** What can be seen of its lines. */
  readonly lines: readonly Line[]
  /** What can be seen of its whole drawing, which it must not cover. Absent where `lines` are all. */
  readonly whole?: readonly Line[]
  /** The part that the text stands beside if it can, such as the tail of an arrow. Absent where that is the whole. */
  readonly at?: Box
  /** What it stands beside if it cannot stand there, or if other drawings meet there. */
  readonly orAt?: Box
}

/** What a text must keep clear of. */
export type Surroundings = {
  /** Whatever lies on top of the image and its drawings, and would hide the text. */
  readonly covers: readonly Box[]
  readonly texts: readonly Box[]
  /** The lines that lead from these to their drawings. */
  readonly ways: readonly Line[]
  /** The lines of each other drawing. */
  readonly drawings: readonly (readonly Line[])[]
  /** What other drawings enclose. */
  readonly regions: readonly (readonly Point[])[]
}

const GAP = 8

/** Whether nobody can take the text for that of another drawing, since it is near to its own, and all others are clearly further away. */
export function isClearlyOf(own: readonly Line[], text: Box, { drawings, regions }: Pick<Surroundings, 'drawings' | 'regions'>): boolean {
  const away = distanceTo(own, text)
  if (away > FAR && drawings.length > 0) return false
  const clear = 1.5 * Math.max(GAP / 2, away) + 3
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

/** Places around the ends and middles of the lines, first the ones near the usual place. */
function placesAlong(lines: readonly Line[], { width, height }: Size): readonly Box[] {
  const shape = boxAround(lines.flat())
  const usual: Point = [shape.x + shape.width, shape.y + shape.height / 2]
  const points = lines.flatMap((line) => [line[0], pointOn(line, 0.5), line[1]])
  const step = Math.ceil(points.length / MOST_ANCHORS)
  return points.filter((_, index) => index % step === 0)
    .toSorted((a, b) => distanceInView(a, usual) - distanceInView(b, usual))
    .flatMap(([x, y]) => DIRECTIONS.map(([right, down]) => {
      const reach = right && down ? GAP * Math.SQRT1_2 : GAP
      return boxAt([x + right * (reach + width / 2), y + down * (reach + height / 2)], { width, height })
    }))
}

/** The item that costs least. Those that cost more than `limit` need not be looked at closely. */
function cheapest<Item>(items: readonly Item[], costOf: (item: Item, limit: number) => number): Item | undefined {
  let best: Item | undefined
  let least = Infinity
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

/** Finds a place for a text of this size in the first of the rooms, and in another one only where all places there are taken. There may be none. */
export type Rule = (owner: Owner, size: Size, rooms: readonly Box[], around: Surroundings) => Box | undefined

/** The place is on the right of the drawing, on the left, below or above, or else beside one of its lines. Nobody can mistake it there. */
export const placeBeside: Rule = ({ lines, whole = lines, at = boxAround(lines.flat()), orAt = at }, size, rooms, { covers, texts, ways, drawings, regions }) => {
  const taken = [...covers, ...texts]
  const shape = boxAround(lines.flat())
  const reach = Math.max(size.width, size.height) + FAR
  const near = { x: shape.x - reach, y: shape.y - reach, width: shape.width + 2 * reach, height: shape.height + 2 * reach }
  const neighbours = drawings.filter((other) => distanceTo(other, near, 1) === 0)
  // Where others meet, only the second place tells what the text belongs to.
  const sides = neighbours.some((other) => distanceTo(other, at, 2 * GAP) < 2 * GAP) ? [orAt, at] : [at, orAt]
  for (const room of rooms) {
    const isFree = (place: Box) =>
      isInside(place, room) && !taken.some((other) => overlap(place, other)) && !ways.some((way) => sharesWithin(way, place)) && distanceTo(whole, place, GAP / 2) >= GAP / 2
    // Beside the box around a long line that slants, a text may still be far from the line.
    const isOwn = (place: Box) => distanceTo(lines, place, FAR) < FAR && isClearlyOf(lines, place, { drawings: neighbours, regions })
    const usual = sides.flatMap((each) => placesAround(each, size, room)).find((place) => isFree(place) && isOwn(place))
    const place = usual ?? cheapest(placesAlong(lines, size).filter(isFree), (along, limit) => {
      // Between the lines of its own drawing a text would hide what they measure, so all other places come first.
      const crowd = (overlap(shape, along) ? FAR : 0) - Math.min(FAR, ...neighbours.map((other) => distanceTo(other, along, FAR)))
      return crowd < limit && isOwn(along) ? crowd : Infinity
    })
    if (place) return place
  }
  return undefined
}

/** Two diameters that cross measure the same thing. */
const areCrossed = (lines: readonly Line[], others: readonly Line[]) => lines.some((line) => others.some((other) => areCrossing(line, other)))

/** The place is further away, on no line, and a short line can lead from there to the drawing. */
const apart = (gap: number): Rule => ({ lines, whole = lines }, size, rooms, { covers, texts, ways, drawings, regions }) => {
  const taken = [...covers, ...texts]
  const shape = boxAround(lines.flat())
  const foreign = drawings.filter((other) => distanceTo(other, shape, 1) > 0 || !areCrossed(lines, other))
  for (const room of rooms) {
    const place = cheapest(freePlaces(shape, size, room, taken, [whole, ...drawings].flat(), gap), (free, limit) => {
      const length = distanceTo(lines, free, limit)
      if (length >= limit || length < LEAST_WAY || isInForeign(lines, free, regions)) return Infinity
      const way = wayTo(lines, free)
      let cost = length
      for (const other of taken) if (sharesWithin(way, other) && (cost += CROSSING) >= limit) return Infinity
      for (const other of ways) if ((areCrossing(way, other) || sharesWithin(other, free)) && (cost += CROSSING) >= limit) return Infinity
      for (const other of foreign) {
        const away = distanceTo(other, free, Math.max(length, FAR))
        // Close to another drawing a text seems to be that one's. The second part keeps it from being driven far away from its own instead.
        cost += 3 * Math.max(0, FAR - away) + 2 * Math.max(0, length - away)
        if (areCrossed([way], other)) cost += CROSSING
        if (cost >= limit) return Infinity
      }
      return cost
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
