/** Finds out which levels of several examinations match, by where the user has left their series before he links the cells. */
import { firstOfEach } from '#shared/first-of-each.ts'
import { liesAlike } from '#shared/geometry/planes.ts'
import type { Vector3 } from '#shared/geometry/vectors.ts'
import { isUptake } from '#shared/images/modality.ts'
import type { PlacedPlane } from '../state/place.ts'
import { heightOf, isMatched, laidBeside, rulerFor, withMatched, type Match, type Ruler } from './linked-ruler.ts'

/** Which scroll has brought a cell to its slice, if the user has made it while that was in view alone. Nobody can match it with anything there. */
export const ALONE = 1

/** How the user has brought a cell to its slice. */
export type Arrival = {
  /** The number of the scroll, counted on from `ALONE`. Cells that went together share it. 0 if he has not scrolled the cell yet. */
  readonly scroll: number
  /** Whether the series has come from another slot since, so that it has not stood beside the others all the time. */
  readonly hasMoved?: boolean
  /** Where it was led with the others. A series can have ended on the way. */
  readonly ledTo?: PlacedPlane
}

/** What is known of a cell when the user links it with others. */
export type Stand = Arrival & {
  /** The plane through the middle of the view. */
  readonly plane: PlacedPlane
  readonly seriesUID: string
  readonly modality?: string | undefined
  /** Whether a place lies within the slice on screen. */
  readonly holds: (place: PlacedPlane) => boolean
}

/** After which scroll the cells were unlinked, and whether the user did that himself. Only then does a scroll of one of them correct their match. */
export type Unlinked = { readonly scroll: number; readonly isByHand: boolean }

/** How far a match can be wrong by sight: by a vertebra that was taken for its neighbour. */
const CORRECTION_MM = 35
/** How far apart matches may lie that say the same. A PET shows a level only roughly, and organs lie elsewhere with each breath. */
const ALIKE_MM = 20

/** Of cells that went together, those come first that have stayed in their places. */
const byScroll = (a: Arrival, b: Arrival) => b.scroll - a.scroll || Number(a.hasMoved ?? false) - Number(b.hasMoved ?? false)
const examOf = ({ plane }: Stand) => plane.frameOfReference
const ofEachExam = (stands: readonly Stand[]) => firstOfEach(stands, examOf)
const matchOf = (stands: readonly Stand[], direction: Vector3): Match =>
  new Map(stands.map((stand) => [examOf(stand), { height: heightOf(stand.plane, direction), by: stand.seriesUID }]))

/** Whether a match says the same as others, as far as these know its examinations. */
const agrees = (match: Match, others: readonly Match[], within: number): boolean => [...match].every(([exam, start]) => {
  const levels = withMatched(new Map([[exam, start.height]]), others)
  return [...match].every(([other, { height }]) => Math.abs((levels.get(other) ?? height) - height) <= within)
})

/**
 * The series of each examination that tells at which level it stands, the one that was scrolled last first. Nobody matches a PET with a CT while
 * there are two CTs, and these say more exactly what two PETs say nearly as well.
 */
function tellingStands(lastFirst: readonly Stand[], direction: Vector3, since: number): readonly Stand[] {
  const ofKind = (isPet: boolean) => ofEachExam(lastFirst.filter(({ modality }) => isUptake(modality) === isPet))
  const [others, pets] = [ofKind(false), ofKind(true)]
  const all = ofEachExam([...(pets.length > others.length ? pets : others), ...lastFirst]).toSorted(byScroll)
  const ofOneKind = [others, pets].filter(({ length }) => length === all.length)
  const [first, second] = ofOneKind.filter(([last]) => last && last.scroll > since)
  // They can have been matched only after all of them were scrolled. What the user has left where it was when the cells were unlinked counts alike.
  const matchedAfter = (stands: readonly Stand[]) => Math.max(since, stands.at(-1)!.scroll)
  const isSecondLast = first && second && matchedAfter(second) > matchedAfter(first) && !agrees(matchOf(first, direction), [matchOf(second, direction)], ALIKE_MM)
  return (isSecondLast ? second : first) ?? all
}

type Known = Pick<Ruler, 'direction' | 'matches' | 'doubted'>

/** What the user has matched since the cells were unlinked. Undefined if what he had matched before still holds. */
function newMatch(lastFirst: readonly Stand[], { direction, matches, doubted = [] }: Known, { scroll: since, isByHand }: Unlinked): Match | undefined {
  const telling = tellingStands(lastFirst, direction, since)
  const [last, next] = telling
  if (!last || !next || last.scroll <= since) return undefined
  // Of those that went together he means the one that nobody has matched yet.
  const other = telling.find((stand) => stand.scroll === next.scroll && !isMatched(matches, [examOf(last), examOf(stand)])) ?? next
  const left = telling.filter(({ scroll }) => scroll <= since)
  // He may have brought all others to the one that he has left where it was. If that is matched already, its match tells more.
  const goal = left.length === 1 && !matches.some((each) => each.has(examOf(left[0]!))) ? left[0] : undefined
  const match = matchOf(telling.filter((stand) => stand === other || stand === goal || stand.scroll > since), direction)
  if (!isMatched(matches, [...match.keys()])) return match
  if (other.scroll > since) {
    // He may have brought the others to the one that had stood wrong. Far away from them it has only stayed behind, unless they had matched like this before.
    const all = matchOf(telling.filter(({ scroll, hasMoved }) => scroll > ALONE && !hasMoved), direction)
    const isMeant = agrees(all, matches, CORRECTION_MM) || doubted.some((each) => [...all.keys()].every((exam) => each.has(exam)) && agrees(all, [each], ALIKE_MM))
    return isByHand && all.size > match.size && isMeant ? all : match
  }
  // After a change of layout the user scrolls on, sees that the other date stays behind, and links them again.
  if (!isByHand || other.hasMoved) return undefined
  // A scroll far away is a look elsewhere if a cell still shows the very series that he had matched before, or the CT beside a PET, and he has left it where it was.
  const { by } = matches.find((each) => each.has(examOf(last)))!.get(examOf(last))!
  const isBeside = (stand: Stand) => isUptake(last.modality) && !isUptake(stand.modality) && examOf(stand) === examOf(last)
  const isLeft = lastFirst.some((stand) => stand.scroll <= since && (stand.seriesUID === by || isBeside(stand)))
  if ((other.scroll === ALONE || isLeft) && !agrees(match, matches, CORRECTION_MM)) return undefined
  return matchOf(telling.filter((stand) => stand === other || stand.scroll > ALONE), direction)
}

/** What he has found in thin slices stays found when a thick one around it comes up beside them. */
function asFound(stand: Stand, stands: readonly Stand[]): Stand {
  const { plane, holds } = stand
  const finer = stands.find((other) => other !== stand && other.scroll > 0 && examOf(other) === examOf(stand) && holds(other.plane))
  return finer ? { ...stand, plane: { ...plane, ipp: finer.plane.ipp } } : stand
}

/** Adds a match to those before, without those that contradict it. Of these the examination stood wrong that the user has just moved. */
function withNew(match: Match, before: readonly Match[]): readonly Match[] {
  const [moved] = match.keys()
  const trustedFirst = before.toSorted((a, b) => Number(a.has(moved)) - Number(b.has(moved)))
  const kept = trustedFirst.reduce((all, each) => (agrees(each, all, ALIKE_MM) ? [...all, each] : all), [match])
  return [match, ...before.filter((each) => kept.includes(each))]
}

/** The rulers when the user links cells. `before` are those of the last time, which ended with `since`. */
export function layRulers(stands: readonly Stand[], before: readonly Ruler[], since: Unlinked): readonly Ruler[] {
  const lastFirst = stands.toSorted(byScroll)
  const laid = lastFirst.reduce<readonly Ruler[]>((rulers, { plane }) => {
    if (rulerFor(rulers, plane)) return rulers
    const alike = lastFirst.filter((other) => liesAlike(other.plane.normal, plane.normal)).map((stand, _, all) => asFound(stand, all))
    const former: Known = rulerFor(before, plane) ?? { direction: plane.normal, matches: [] }
    const match = newMatch(alike.filter(({ scroll }) => scroll > 0), former, since)
    const matches = match ? withNew(match, former.matches) : former.matches
    const doubted = [...former.matches.filter((each) => !matches.includes(each)), ...former.doubted ?? []]
    const planes = alike.map((stand) => stand.plane)
    return [...rulers, planes.reduce(laidBeside, { direction: former.direction, matches, doubted, zeros: new Map(), level: planes[0]! })]
  }, [])
  // What matches from another side is still known when the cells show that again.
  return [...laid, ...before.filter(({ direction }) => !laid.some((ruler) => liesAlike(ruler.direction, direction)))]
}
