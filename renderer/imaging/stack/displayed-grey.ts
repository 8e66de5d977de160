import type { VoiRange } from '../headers/voi.ts'

type GreyMapping = {
  readonly range: VoiRange | undefined
  readonly invert: boolean
  readonly isLinear: boolean
}

/** 0 to 255; null where the way from value to grey is not linear. */
export function displayedGrey(value: number, { range, invert, isLinear }: GreyMapping): number | null {
  if (!isLinear || !range || ![value, range.lower, range.upper].every(Number.isFinite)) return null
  const { lower, upper } = range
  const share = upper === lower ? Number(value >= lower) : (value - lower) / (upper - lower)
  const grey = Math.min(255, Math.max(0, Math.round(share * 255)))
  return invert ? 255 - grey : grey
}
