/** How the window follows the hand that drags it. */
import type { VoiRange } from '../headers/voi.ts'

/** The way, in px, on which the window passes all values that a series has. */
const WAY_THROUGH_ALL = 1024

/** Hounsfield units of the body. Metal has ten times as many, which nobody wants to pass. */
const MOST_HU = 4096

/**
 * How far the window moves for each px. It follows from the values of the whole series, so that it is the same on every slice, and
 * dragging back undoes it. Where all slices that are there yet are empty, the window on screen decides.
 */
export function windowStep(values: VoiRange, shown: VoiRange, isHu: boolean): number {
  const { lower, upper } = values.upper > values.lower ? values : isHu ? { lower: 0, upper: MOST_HU } : shown
  const step = Math.min(upper - lower, isHu ? MOST_HU : Infinity) / WAY_THROUGH_ALL
  return step > 1 ? Math.round(step) : step
}

/** A window that is narrower than so many steps changes in proportion to its width. Otherwise a few px would close it, or open it much too far. */
const NARROW = 20

const pxOfWidth = (steps: number) => (steps > NARROW ? steps : NARROW * (1 + Math.log(steps / NARROW)))
const widthOfPx = (px: number) => (px > NARROW ? px : NARROW * Math.exp(px / NARROW - 1))

/** The window after the hand has gone `across` px to the right, which widens it, and `up` px towards higher values. */
export function draggedWindow({ lower, upper }: VoiRange, [across, up]: readonly [across: number, up: number], step: number): VoiRange {
  const steps = (upper - lower) / step
  // In a window of less than a quarter of a step there is only black and white.
  const widened = Math.max(Math.min(steps, 0.25), widthOfPx(pxOfWidth(steps) + across))
  // The mean of both ends of the way leads back exactly as far.
  const pace = (Math.min(1, steps / NARROW) + Math.min(1, widened / NARROW)) / 2
  const centre = (lower + upper) / 2 + up * pace * step
  const half = (widened * step) / 2
  return { lower: centre - half, upper: centre + half }
}
