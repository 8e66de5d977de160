/** Finds out which levels of several examinations match, by where the user has left their series before he links the cells. */
import { liesAlike } from '#shared/geometry/planes.ts'
import type { Vector3 } from '#shared/geometry/vectors.ts'
import { isUptake } from '#shared/images/modality.ts'
import type { PlacedPlane } from '../state/place.ts'
import { heightOf, laidBeside, rulerFor, type Ruler } from './linked-ruler.ts'

/** What is known of a cell when the user links it with others. */
export type Stand = {
  /** The plane through the middle of the view. */
  readonly plane: PlacedPlane
  readonly seriesUID: string
  readonly modality?: string | undefined
  /** Which scroll of the user has brought the cell there, counted from 1. Cells that went together share it. 0 if he has not scrolled it yet. */
  readonly scroll: number
  /** The last scroll while the cell was in view alone. */
  readonly scrollAlone: number
  /** Whether a place lies within the slice on screen. */
  readonly holds: (place: PlacedPlane) => boolean
}

/** After which scroll the cells were unlinked, and whether the user did that himself. Only then does a scroll of one of them correct their match. */
export type Unlinked = { readonly scroll: number; readonly isByHand: boolean }

type Match = {
  /** One of each examination. With these the user has brought both to one level. */
  readonly series: readonly [string | undefined, string | undefined]
  /** How much higher that level lies in the second one. */
  readonly height: number
}

/** Two series of different examinations, which may match. */
type Pair = Match & {
  /** The earlier and the later of the scrolls that brought the two there. They can have been matched only after both. */
  readonly first: number
  readonly last: number
  /** Whether one of them still stands where the user has left it while it was in view alone. */
  readonly isFoundAlone: boolean
  readonly isOfOneKind: boolean
  /** On CT and MR the eye finds a level, on a PET only about where it is. */
  readonly isExact: boolean
}

/** What was matched before outlives a look at one of the two in a single viewport, where nobody can match it with anything. */
function pairOf(one: Stand, other: Stand, direction: Vector3, before: Match | undefined): Pair {
  const stays = before !== undefined && Math.max(one.scroll, other.scroll) <= Math.max(one.scrollAlone, other.scrollAlone)
  const scrolls = [one, other].map(({ scroll, scrollAlone }) => (stays ? scroll : Math.max(scroll, scrollAlone)))
  const isOfOneKind = one.modality === other.modality
  return {
    series: [one.seriesUID, other.seriesUID],
    height: stays ? before.height : heightOf(other.plane, direction) - heightOf(one.plane, direction),
    first: Math.min(...scrolls),
    last: Math.max(...scrolls),
    isFoundAlone: [one, other].some(({ scroll, scrollAlone }) => scrollAlone > scroll),
    isOfOneKind,
    isExact: isOfOneKind && !isUptake(one.modality),
  }
}

/** How far a match can be wrong by sight: by a vertebra that was taken for its neighbour. */
const CORRECTION_MM = 35
const isNear = (one: Match, other: Match) => Math.abs(one.height - other.height) <= CORRECTION_MM

/**
 * The pair that tells how two examinations match: the last one that the user has brought to one level. But nobody matches a PET with a CT
 * while there are two CTs, and these say more exactly what two PETs say nearly as well.
 */
function tellingPair(pairs: readonly Pair[]): Pair | undefined {
  const ofOneKind = pairs.filter(({ isOfOneKind }) => isOfOneKind)
  const lastFirst = (ofOneKind.length > 0 ? ofOneKind : pairs).toSorted((a, b) => b.first - a.first || Number(b.isExact) - Number(a.isExact))
  const [last] = lastFirst
  return lastFirst.find((pair) => pair.isExact && isNear(pair, last!)) ?? last
}

/**
 * The pair by which the user has matched two examinations since they were unlinked. Undefined if what he had matched before still
 * holds: he has left those series where they were, and has at most looked at something far away in another one.
 */
function newMatch(ours: readonly Stand[], theirs: readonly Stand[], direction: Vector3, before: Match | undefined, { scroll: since, isByHand }: Unlinked): Match | undefined {
  const pairs = ours.flatMap((one) => theirs.map((other) => pairOf(one, other, direction, before))).filter(({ first }) => first > 0)
  const telling = tellingPair(pairs)
  if (!telling || telling.last <= since) return undefined
  if (!before || (telling.first > since && !telling.isFoundAlone)) return telling
  // After a change of layout the user scrolls on, sees that the other date stays behind, and links them again.
  if (!isByHand) return undefined
  const isLeft = pairs.some(({ series, last }) => last <= since && series.every((each) => before.series.includes(each)))
  return (isLeft || telling.isFoundAlone) && !isNear(telling, before) ? undefined : telling
}

/** What he has found in thin slices stays found when a thick one around it comes up beside them. */
function asFound(stand: Stand, stands: readonly Stand[]): Stand {
  const { plane, holds } = stand
  const finer = stands.find((other) => other !== stand && other.scroll > 0 && other.plane.frameOfReference === plane.frameOfReference && holds(other.plane))
  return finer ? { ...stand, plane: { ...plane, ipp: finer.plane.ipp } } : stand
}

/** Lays a ruler beside cells that lie alike. It still knows examinations that are out of view now. */
function layRuler(alike: readonly Stand[], before: Ruler | undefined, since: Unlinked): Ruler {
  const known = new Map(Array.from(before?.zeros ?? []).filter(([, { by }]) => by))
  const { plane: level } = alike.find(({ plane }) => known.has(plane.frameOfReference)) ?? alike[0]!
  const direction = before?.direction ?? level.normal
  const start = known.get(level.frameOfReference)
  // Nobody knows how examinations match that were matched apart from each other.
  const zeros = new Map(start ? known : [])
  const standsOf = (exam: string | undefined) => alike.filter(({ plane }) => plane.frameOfReference === exam)
  for (const exam of new Set(alike.map(({ plane }) => plane.frameOfReference))) {
    if (exam === level.frameOfReference) continue
    const end = known.get(exam)
    const matched = start && end && { series: [start.by, end.by] as const, height: end.height - start.height }
    const match = newMatch(standsOf(level.frameOfReference), standsOf(exam), direction, matched, since)
    if (!match) continue
    const height = start?.height ?? 0
    zeros.set(level.frameOfReference, { height, by: match.series[0] }).set(exam, { height: height + match.height, by: match.series[1] })
  }
  return alike.map(({ plane }) => plane).reduce(laidBeside, { direction, zeros, level })
}

/** The rulers when the user links cells. `before` are those of the last time, which ended with `since`. */
export function layRulers(stands: readonly Stand[], before: readonly Ruler[], since: Unlinked): readonly Ruler[] {
  const lastFirst = stands.toSorted((a, b) => b.scroll - a.scroll)
  const laid = lastFirst.reduce<readonly Ruler[]>((rulers, { plane }) => {
    if (rulerFor(rulers, plane)) return rulers
    const alike = lastFirst.filter((other) => liesAlike(other.plane.normal, plane.normal)).map((stand, _, all) => asFound(stand, all))
    return [...rulers, layRuler(alike, rulerFor(before, plane), since)]
  }, [])
  // What matches from another side is still known when the cells show that again.
  return [...laid, ...before.filter(({ direction }) => !laid.some((ruler) => liesAlike(ruler.direction, direction)))]
}
