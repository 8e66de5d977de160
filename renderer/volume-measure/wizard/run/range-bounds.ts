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

const times = ({ min, max }: Bounds, factor: number): Bounds => ({ min: min * factor, max: max * factor })

/** Values of this size are told and changed in whole numbers, unless these would leave hardly anything of them. */
const decimalsFor = (size: number, smallest: number) => (size > 0 && size < smallest ? 2 - Math.floor(Math.log10(size)) : 0)

/**
 * How many decimals the values between these ends need. Diffusion in mm²/s, for example, lies far below 1. Ends around other values are
 * always further apart than 10.
 */
export const decimalsWithin = ({ min, max }: Bounds): number => decimalsFor(max - min, 10)

const unitOf = (decimals: number) => Number(`1e-${decimals}`)

/** The smallest change of a value between these ends. */
export const unitWithin = (bounds: Bounds): number => unitOf(decimalsWithin(bounds))

/**
 * Answers ends around a suggested range. They always contain the range, even if it reaches beyond the usual limits of
 * the modality.
 */
export function boundsAround({ low, high, sd }: { readonly low: number; readonly high: number; readonly sd: number }, widest: Bounds): Bounds {
  const unit = unitOf(decimalsFor(Math.max(Math.abs(low), Math.abs(high)), 1))
  if (unit < 1) return times(boundsAround({ low: low / unit, high: high / unit, sd: sd / unit }, times(widest, 1 / unit)), unit)
  const room = Math.max(LEAST_ROOM, Math.round(Math.max(high - low, 1) * ROOM_PER_RANGE), Math.round(sd * ROOM_PER_DEVIATION))
  const within = (value: number) => Math.min(widest.max, Math.max(widest.min, value))
  return ordered(
    Math.min(within(Math.floor(low - room)), Math.floor(low)),
    Math.max(within(Math.ceil(high + room)), Math.ceil(high)),
  )
}

/** Moves an end outwards when the user pushes a value against it. */
export function widenedFor(bounds: Bounds, value: number, direction: number, widest: Bounds): Bounds {
  const unit = unitWithin(bounds)
  if (unit < 1) return times(widenedFor(times(bounds, 1 / unit), value / unit, direction, times(widest, 1 / unit)), unit)
  const { min, max } = bounds
  const step = Math.max(LEAST_STEP, Math.round(Math.max(max - min, 1) * STEP_PER_WIDTH))
  if (direction < 0 && value <= min + 0.5 && min > widest.min) return ordered(Math.max(widest.min, min - step), max)
  if (direction > 0 && value >= max - 0.5 && max < widest.max) return ordered(min, Math.min(widest.max, max + step))
  return bounds
}
