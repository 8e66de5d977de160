/** Decides where a cell goes when another one that is linked to it has been scrolled. */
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
}

/**
 * Cells whose positions can be compared come to stand at the same place. Others go the same way from where they stand: in the patient
 * if both know how they lie, or else by as many slices. A plane that the way does not lead across stays, but a film keeps step. Answers
 * the cell's own stand if it has nowhere to go. `isLike` tells whether the cell has images that lie much like those of the leading one.
 */
export function nextStand(own: Stand, isLike: boolean, from: Stand, to: Stand): Stand {
  const { plane, slice, moment } = own
  if (!plane || !to.plane || !from.plane) {
    const steps = (to.slice ?? NaN) - (from.slice ?? NaN)
    return slice !== undefined && steps ? { slice: slice + steps } : own
  }
  if (!isLike) return to.moment === undefined || to.moment === moment ? own : { plane, moment: to.moment }
  const { ipp, normal } = to.plane
  const isComparable = mayShareSpace(plane.frameOfReference, to.plane.frameOfReference)
  const there = isComparable ? ipp : along(plane.ipp, [dot(minus(ipp, from.plane.ipp), normal), normal])
  return { plane: { ...plane, ipp: there, normal }, moment: to.moment }
}
