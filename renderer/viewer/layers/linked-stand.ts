/** Decides where a cell goes when another one that is linked to it has been scrolled. */
import { liesAlike } from '#shared/geometry/planes.ts'
import { along, dot, minus } from '#shared/geometry/vectors.ts'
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
}

type Level = { readonly plane: PlacedPlane; readonly move: number }

/** The level of an examination, seen from one side: where that of its cells stands which was moved last. */
export function levelOf(cells: readonly Stand[], { normal, frameOfReference }: PlacedPlane): Level | undefined {
  const levels = cells.flatMap(({ plane, move }) =>
    plane && plane.frameOfReference === frameOfReference && liesAlike(plane.normal, normal) ? [{ plane, move }] : [])
  return levels.toSorted((a, b) => b.move - a.move)[0]
}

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
  const { plane, slice, moment } = own
  const { move } = to
  if (!plane || !to.plane || !from.plane) {
    const steps = (to.slice ?? NaN) - (from.slice ?? NaN)
    return slice !== undefined && steps ? { slice: slice + steps, move } : own
  }
  if (!isLike) return to.moment === undefined || to.moment === moment ? own : { plane, moment: to.moment, move: own.move }
  const { ipp, normal } = to.plane
  const led = (there: PlacedPlane['ipp']): Stand => ({ plane: { ...plane, ipp: there, normal }, moment: to.moment, move })
  if (mayShareSpace(plane.frameOfReference, to.plane.frameOfReference)) return led(ipp)
  const theirs = levelOf(cells, { ...plane, normal }) ?? { plane, move: own.move }
  const ours = levelOf(cells, to.plane)?.plane ?? from.plane
  // The two levels match, unless another series of ours was looked through alone after this one had come to its place together with theirs.
  // If that one went only a short way, it has corrected the match.
  const cameTogether = from.move > 0 && from.move === theirs.move
  const isLookedThrough = Math.abs(dot(minus(ours.ipp, from.plane.ipp), normal)) > CORRECTION_MM
  const matching = cameTogether && isLookedThrough ? from.plane : ours
  return led(along(theirs.plane.ipp, [dot(minus(ipp, matching.ipp), normal), normal]))
}
