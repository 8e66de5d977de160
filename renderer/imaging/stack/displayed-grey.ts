import type { VoiRange } from '../headers/voi.ts'

type GreyMapping = {
  readonly range: VoiRange | undefined
  readonly invert: boolean
  readonly isLinear: boolean
}

/** The grey on screen for a value, from 0 to 255. Null where grey does not rise in a straight line. */
export function displayedGrey(value: number, { range, invert, isLinear }: GreyMapping): number | null {
  if (!isLinear || !range || ![value, range.lower, range.upper].every(Number.isFinite)) return null
  const { lower, upper } = range
  const share = upper === lower ? Number(value >= lower) : (value - lower) / (upper - lower)
  const grey = Math.min(255, Math.max(0, Math.round(share * 255)))
  return invert ? 255 - grey : grey
}
