/** Finds places for the words of arrows, where they cover neither an arrow nor what it points to. */
import { boxAt, type Box } from '#shared/geometry/box.ts'
import { pointOn } from '#shared/geometry/clip-line.ts'
import { distanceInView, type Point, type Size } from '#shared/geometry/view-place.ts'
import { placeNear } from '../../imaging/index.ts'

type ArrowWithWords = {
  readonly tip: Point
  readonly tail: Point
  readonly width: number
  readonly height: number
  /** The middle of words that the user has moved. They stay there as long as nothing hides them. */
  readonly movedTo?: Point
}

/** The distance between the tail of an arrow and its words, and between them and the edges of the view. */
export const GAP = 12
/** This much around an arrow is kept free, so that words seem to belong to no other arrow. */
const CLEAR_PX = 10
/** What an arrow points to reaches this far from its tip. */
const TARGET_PX = 16
/** Most places of an arrow's shaft that are kept free. Every one of them costs time. */
const MOST_PLACES = 8

const around = (point: Point, reach: number): Box => boxAt(point, { width: 2 * reach, height: 2 * reach })

function boxesOn({ tip, tail }: ArrowWithWords): readonly Box[] {
  const count = Math.min(MOST_PLACES, Math.ceil(distanceInView(tip, tail) / CLEAR_PX))
  const shaft = Array.from({ length: count }, (_, index) => around(pointOn([tip, tail], (index + 1) / count), CLEAR_PX))
  return [around(tip, TARGET_PX), ...shaft]
}

/** Beside the tail, first on the side that leads away from the tip, and else beyond the tail. */
function wantedPlaces({ tip, tail: [x, y], width, height }: ArrowWithWords): readonly Box[] {
  const [right, left] = [x + GAP, x - GAP - width].map((at) => ({ x: at, y: y - height / 2, width, height })) as [Box, Box]
  // The arrow may stand upright but for a rounding error.
  const sides = x > tip[0] - 1 ? [right, left] : [left, right]
  return [...sides, { x: x - width / 2, y: y < tip[1] ? y - GAP - height : y + GAP, width, height }]
}

const wayBetween = (a: Box, b: Box) => distanceInView([a.x, a.y], [b.x, b.y])

/** Answers a place for each of them. Those that come first have the first choice. */
export function placesOfWords(all: readonly ArrowWithWords[], { width, height }: Size, covers: readonly Box[]): readonly Box[] {
  const room = { x: GAP, y: GAP, width: width - 2 * GAP, height: height - 2 * GAP }
  const drawn = all.flatMap(boxesOn)
  const places: Box[] = []
  for (const words of all) {
    const { tail, movedTo } = words
    const [x, y] = movedTo ?? tail
    const wanted = movedTo ? [boxAt(movedTo, words)] : wantedPlaces(words)
    const nearest = (taken: readonly Box[]) => {
      const found = wanted.flatMap((place) => {
        const free = placeNear(place, room, taken)
        return free ? [{ free, way: wayBetween(place, free) }] : []
      })
      return found.toSorted((a, b) => a.way - b.way)[0]?.free
    }
    // The words of an arrow that is out of sight stay with it.
    const isInPicture = x >= 0 && y >= 0 && x <= width && y <= height
    const place = isInPicture ? ((movedTo ? undefined : nearest([...covers, ...drawn, ...places])) ?? nearest(covers)) : undefined
    places.push(place ?? wanted[0]!)
  }
  return places
}
