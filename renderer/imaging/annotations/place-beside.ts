/** Finds a place for a text that belongs to a shape, so close to it that nobody takes the text for that of another shape. */

/** A rectangle in px of the cell. */
export type Box = { readonly x: number; readonly y: number; readonly width: number; readonly height: number }

/** What a text must keep clear of. */
export type Taken = {
  /** Whatever lies on top of the image and its drawings, and would hide the text. */
  readonly covers: readonly Box[]
  readonly texts: readonly Box[]
}

const GAP = 8
/** A text that lies on its own shape hides as much as if it stood this far from it. */
const ON_SHAPE = 100

const within = (value: number, from: number, to: number) => Math.max(from, Math.min(value, to))
export const overlap = (a: Box, b: Box) => a.x < b.x + b.width && b.x < a.x + a.width && a.y < b.y + b.height && b.y < a.y + a.height
const isInside = (a: Box, room: Box) =>
  a.x >= room.x && a.y >= room.y && a.x + a.width <= room.x + room.width && a.y + a.height <= room.y + room.height

/** The best place in the room that is clear of the others, if there is one. It touches an edge of those, or lies in line with the wanted ones. */
function bestClear(wanted: readonly Box[], room: Box, others: readonly Box[], costOf: (place: Box) => number): Box | undefined {
  const { width, height } = wanted[0]!
  const xs = new Set([...wanted.map(({ x }) => x), room.x, room.x + room.width - width, ...others.flatMap(({ x, width: own }) => [x - width, x + own])])
  const ys = new Set([...wanted.map(({ y }) => y), room.y, room.y + room.height - height, ...others.flatMap(({ y, height: own }) => [y - height, y + own])])
  let best: Box | undefined
  let least = Infinity
  for (const x of xs) {
    for (const y of ys) {
      const place = { x, y, width, height }
      const cost = costOf(place)
      if (cost >= least || !isInside(place, room) || others.some((other) => overlap(place, other))) continue
      best = place
      least = cost
    }
  }
  return best
}

/** The place itself, or the one nearest to it where nothing hides the text. There may be none. */
export const placeNear = (place: Box, room: Box, covers: readonly Box[]): Box | undefined =>
  bestClear([place], room, covers, ({ x, y }) => Math.hypot(x - place.x, y - place.y))

/** How far a text is from its shape. Among places that are equally far, the one nearest to the middle of the shape counts as nearer. */
function distanceFrom(shape: Box, text: Box): number {
  const x = Math.max(0, shape.x - text.x - text.width, text.x - shape.x - shape.width)
  const y = Math.max(0, shape.y - text.y - text.height, text.y - shape.y - shape.height)
  const [besideX, besideY] = [text.x + text.width / 2 - shape.x - shape.width / 2, text.y + text.height / 2 - shape.y - shape.height / 2]
  return (overlap(shape, text) ? ON_SHAPE : Math.max(GAP, Math.hypot(x, y))) + Math.hypot(besideX, besideY) / 10
}

/**
 * The place is on the right of the shape or, where the text does not fit there, on the left, below or above, or else wherever it is
 * nearest. It is in the first of the rooms, and in another one only where all places there are taken. There may be none.
 */
export function placeBeside(shape: Box, { width, height }: Pick<Box, 'width' | 'height'>, rooms: readonly Box[], { covers, texts }: Taken): Box | undefined {
  const placesIn = (room: Box): readonly Box[] => {
    const y = within(shape.y + (shape.height - height) / 2, room.y, room.y + room.height - height)
    const x = within(shape.x + (shape.width - width) / 2, room.x, room.x + room.width - width)
    const corners = [
      { x: shape.x + shape.width + GAP, y },
      { x: shape.x - GAP - width, y },
      { x, y: shape.y + shape.height + GAP },
      { x, y: shape.y - GAP - height },
    ]
    return corners.map((corner) => ({ ...corner, width, height }))
  }
  const clearOf = (others: readonly Box[], room: Box) => {
    const places = placesIn(room)
    const isClear = (place: Box) => isInside(place, room) && !others.some((other) => overlap(place, other))
    return places.find(isClear) ?? bestClear(places, room, others, (place) => distanceFrom(shape, place))
  }
  // Two texts that meet can be pulled apart by hand, but not what covers them.
  for (const others of [[...covers, ...texts], covers]) {
    for (const room of rooms) {
      const place = clearOf(others, room)
      if (place) return place
    }
  }
  return undefined
}
