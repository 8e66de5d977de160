/** Decides where a cell goes when another one that is linked to it has been scrolled. */
import { liesAlike } from '#shared/geometry/planes.ts'
import { along, dot, minus } from '#shared/geometry/vectors.ts'
import { isUptake } from '#shared/images/modality.ts'
import { mayShareSpace } from '../../imaging/index.ts'
import type { PlacedPlane } from '../state/place.ts'

/**
 * Where a cell stands. A cell that was led keeps the very place to which it was led, while it shows the nearest slice that it has. So
 * neither thick slices nor the end of a series shift two cells against each other.
 */
export type Stand = {
  /** The plane through the middle of the view. Absent where the file does not say how its image lies in the patient. */
  readonly plane?: PlacedPlane
  /** The number of the slice, from 1. A rebuilt plane has none, since its slices are not counted like those of a series. */
  readonly slice?: number
  /** How far a film has come that shows one place, as a share of it. */
  readonly moment?: number
  /** Which move of the user has brought the cell there, counted from 1. Cells that went together share it. 0 if he has not moved it yet. */
  readonly move: number
  /** The cell was led from where it happened to stand, before anybody had brought it to the level of the one that was scrolled. */
  readonly isByChance?: boolean
  readonly modality?: string | undefined
}

type Level = Stand & { readonly plane: PlacedPlane }

/** Where the cells of an examination stand, seen from one side. Those that were moved last come first. */
const levelsOf = (cells: readonly Stand[], { normal, frameOfReference }: PlacedPlane): readonly Level[] =>
  cells.filter((cell): cell is Level => cell.plane !== undefined && cell.plane.frameOfReference === frameOfReference && liesAlike(cell.plane.normal, normal))
    .toSorted((a, b) => b.move - a.move)

export const levelOf = (cells: readonly Stand[], plane: PlacedPlane): Level | undefined => levelsOf(cells, plane)[0]

/**
 * Where a cell stands that the user has scrolled alone. `holds` tells whether a place lies within its slice: what he has found in thin
 * slices stays found when a thick one around it comes up beside them.
 */
export function standAlone(stand: Stand, others: readonly Stand[], holds: (place: PlacedPlane) => boolean): Stand {
  const level = stand.plane && levelOf(others, stand.plane)
  return level && holds(level.plane) ? { ...stand, plane: { ...stand.plane!, ipp: level.plane.ipp } } : stand
}

/** How far a match can be wrong by sight: by a vertebra that was taken for its neighbour. */
const CORRECTION_MM = 35

/** Two cells of different examinations that show the same part of the body. */
type Match = { readonly ours: Level; readonly theirs: Level }

const isOfOneKind = ({ ours, theirs }: Match) => ours.modality === theirs.modality
const wentTogether = ({ ours, theirs }: Match) => ours.move === theirs.move
/** Nobody has brought the two to one level yet. */
const isByChance = (match: Match) =>
  Math.min(match.ours.move, match.theirs.move) === 0 || (wentTogether(match) && !!(match.ours.isByChance || match.theirs.isByChance))
/** On CT and MR the eye finds a level, on a PET only about where it is. */
const isExact = (match: Match) => isOfOneKind(match) && !isUptake(match.ours.modality)

/**
 * Where two examinations match. The user has brought their series to one level by eye, so each pair of them says it a little differently.
 * What he did last counts, unless it was done with a PET and a more exact pair says nearly the same. Nobody matches a PET with a CT
 * while there are two CTs, so a PET that was moved alone says nothing then.
 */
function matchBetween(ours: readonly Level[], theirs: readonly Level[]): Match | undefined {
  const pairs = ours.flatMap((one) => theirs.map((other): Match => ({ ours: one, theirs: other })))
    // A series that nobody has scrolled yet says nothing.
    .filter((pair) => (pair.ours.move > 0 || ours[0]!.move === 0) && (pair.theirs.move > 0 || theirs[0]!.move === 0))
    .toSorted((a, b) => Math.max(b.ours.move, b.theirs.move) - Math.max(a.ours.move, a.theirs.move))
  const [last] = pairs
  if (!last) return undefined
  const { normal } = last.ours.plane
  const shiftOf = (pair: Match) => dot(minus(pair.theirs.plane.ipp, pair.ours.plane.ipp), normal)
  const isNearLast = (pair: Match) => Math.abs(shiftOf(pair) - shiftOf(last)) <= CORRECTION_MM
  // What was matched and came together still matches after another series has been looked through alone. A short way has corrected it.
  const together = pairs.find((pair) => wentTogether(pair) && !isByChance(pair))
  if (together && !isNearLast(together)) return together
  return pairs.find((pair) => isExact(pair) && (isNearLast(pair) || !isOfOneKind(last))) ?? last
}

type Scrolled = {
  /** Where the cells in view stood before, and the series that other ones have replaced in them. */
  readonly cells: readonly Stand[]
  /** Where the scrolled one of them stood, and where it stands now. */
  readonly from: Stand
  readonly to: Stand
}

/**
 * The examination that the user scrolls comes to the level to which he goes. Another one goes the same way from its own level, so that
 * levels which he has matched by hand stay matched. Series that do not say where they lie go on by as many slices. A plane that the way
 * does not lead across stays, but a film keeps step. Answers the cell's own stand if it has nowhere to go. `isLike` tells whether the cell
 * has images that lie much like those of the scrolled one.
 */
export function nextStand(own: Stand, isLike: boolean, { cells, from, to }: Scrolled): Stand {
  const { plane, slice, moment, modality } = own
  const { move } = to
  if (!plane || !to.plane || !from.plane) {
    const steps = (to.slice ?? NaN) - (from.slice ?? NaN)
    return slice !== undefined && steps ? { slice: slice + steps, move, modality } : own
  }
  if (!isLike) return to.moment === undefined || to.moment === moment ? own : { plane, moment: to.moment, move: own.move, modality }
  const { ipp, normal } = to.plane
  const led = (there: PlacedPlane['ipp']): Stand => ({ plane: { ...plane, ipp: there, normal }, moment: to.moment, move, modality })
  if (mayShareSpace(plane.frameOfReference, to.plane.frameOfReference)) return led(ipp)
  const match = matchBetween(levelsOf(cells, to.plane), levelsOf(cells, { ...plane, normal }))
  const [ours, theirs] = match ? [match.ours.plane, match.theirs.plane] : [from.plane, plane]
  return { ...led(along(theirs.ipp, [dot(minus(ipp, ours.ipp), normal), normal])), isByChance: !match || isByChance(match) }
}
