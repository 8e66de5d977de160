/**
 * Computes the ends of the sliders for the range. They lie close around the values of the lesion, so that a small
 * movement is a small change.
 */
import type { Bounds } from '../../../lesions/index.ts'

const LEAST_ROOM = 150
const ROOM_PER_RANGE = 1.25
const ROOM_PER_DEVIATION = 4
const LEAST_STEP = 100
const STEP_PER_WIDTH = 0.35

const ordered = (min: number, max: number): Bounds => ({ min, max: Math.max(max, min + 1) })

/**
 * Answers ends around a suggested range. They always contain the range, even if it reaches beyond the usual limits of
 * the modality.
 */
export function boundsAround({ low, high, sd }: { readonly low: number; readonly high: number; readonly sd: number }, widest: Bounds): Bounds {
  const room = Math.max(LEAST_ROOM, Math.round(Math.max(high - low, 1) * ROOM_PER_RANGE), Math.round(sd * ROOM_PER_DEVIATION))
  const within = (value: number) => Math.min(widest.max, Math.max(widest.min, value))
  return ordered(
    Math.min(within(Math.floor(low - room)), Math.floor(low)),
    Math.max(within(Math.ceil(high + room)), Math.ceil(high)),
  )
}

/** Moves an end outwards when the user pushes a value against it. */
export function widenedFor(bounds: Bounds, value: number, direction: number, widest: Bounds): Bounds {
  const { min, max } = bounds
  const step = Math.max(LEAST_STEP, Math.round(Math.max(max - min, 1) * STEP_PER_WIDTH))
  if (direction < 0 && value <= min + 0.5 && min > widest.min) return ordered(Math.max(widest.min, min - step), max)
  if (direction > 0 && value >= max - 0.5 && max < widest.max) return ordered(min, Math.min(widest.max, max + step))
  return bounds
}
