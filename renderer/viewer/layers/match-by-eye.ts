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
  readonly modality?: string | undefined
  /** Which scroll of the user has brought the cell there, counted from 1. Cells that went together share it. 0 if he has not scrolled it yet. */
  readonly scroll: number
  /** Whether a place lies within the slice on screen. */
  readonly holds: (place: PlacedPlane) => boolean
}

/** How far a match can be wrong by sight: by a vertebra that was taken for its neighbour. */
const CORRECTION_MM = 35

/**
 * How much higher the level of one examination lies in another. The user has brought their series there by eye, so each pair of them says
 * it a little differently. What he did last counts, unless he did it with a PET, on which the eye finds a level only roughly, and a more
 * exact pair says nearly the same. Nobody matches a PET with a CT while there are two CTs. What was `known` still holds if he has done
 * nothing `since`, or has only looked elsewhere in one series while another pair stayed. NaN stands for what nobody knows.
 */
function matchByEye(ours: readonly Stand[], theirs: readonly Stand[], direction: Vector3, known: number, since: number): number {
  const pairs = ours.flatMap((one) => theirs.map((other) => ({
    last: Math.max(one.scroll, other.scroll),
    first: Math.min(one.scroll, other.scroll),
    height: heightOf(other.plane, direction) - heightOf(one.plane, direction),
    isOfOneKind: one.modality === other.modality,
    isExact: one.modality === other.modality && !isUptake(one.modality),
  }))).filter(({ first }) => first > 0).toSorted((a, b) => b.last - a.last)
  const [last] = pairs
  if (!last) return known
  const isFar = (one: number, other: number) => Math.abs(one - other) > CORRECTION_MM
  const best = pairs.find((pair) => pair.isExact && !(last.isOfOneKind && isFar(pair.height, last.height))) ?? last
  const hasLookedElsewhere = isFar(known, best.height) && best.first <= since && pairs.some((pair) => pair.last <= since)
  return best.last <= since || hasLookedElsewhere ? known : best.height
}

/** What he has found in thin slices stays found when a thick one around it comes up beside them. */
function asFound(stand: Stand, stands: readonly Stand[]): Stand {
  const { plane, holds } = stand
  const finer = stands.find((other) => other !== stand && other.scroll > 0 && other.plane.frameOfReference === plane.frameOfReference && holds(other.plane))
  return finer ? { ...stand, plane: { ...plane, ipp: finer.plane.ipp } } : stand
}

/** Lays a ruler beside cells that lie alike. It still knows examinations that are out of view now. */
function layRuler(alike: readonly Stand[], before: Ruler | undefined, since: number): Ruler {
  const zeros = new Map(Array.from(before?.zeros ?? []).filter(([, { isByChance }]) => !isByChance))
  const { plane: level } = alike.find(({ plane }) => zeros.has(plane.frameOfReference)) ?? alike[0]!
  const direction = before?.direction ?? level.normal
  const start = zeros.get(level.frameOfReference)?.height ?? 0
  zeros.set(level.frameOfReference, { height: start })
  const standsOf = (exam: string | undefined) => alike.filter(({ plane }) => plane.frameOfReference === exam)
  for (const exam of new Set(alike.map(({ plane }) => plane.frameOfReference))) {
    if (exam === level.frameOfReference) continue
    const known = (zeros.get(exam)?.height ?? NaN) - start
    const height = start + matchByEye(standsOf(level.frameOfReference), standsOf(exam), direction, known, since)
    if (!Number.isNaN(height)) zeros.set(exam, { height })
  }
  return alike.map(({ plane }) => plane).reduce(laidBeside, { direction, zeros, level })
}

/** The rulers when the user links cells. `before` are those of the last time, which ended after the scroll `since`. */
export function layRulers(stands: readonly Stand[], before: readonly Ruler[], since: number): readonly Ruler[] {
  const lastFirst = stands.toSorted((a, b) => b.scroll - a.scroll)
  const laid = lastFirst.reduce<readonly Ruler[]>((rulers, { plane }) => {
    if (rulerFor(rulers, plane)) return rulers
    const alike = lastFirst.filter((other) => liesAlike(other.plane.normal, plane.normal)).map((stand, _, all) => asFound(stand, all))
    return [...rulers, layRuler(alike, rulerFor(before, plane), since)]
  }, [])
  // What matches from another side is still known when the cells show that again.
  return [...laid, ...before.filter(({ direction }) => !laid.some((ruler) => liesAlike(ruler.direction, direction)))]
}
