/** Finds the thumb's position for a slice, and the slice for a position or a key. Slices count from 1. */

const MIN_THUMB_FRACTION = 0.06
const MAX_THUMB_FRACTION = 0.5
const PAGE_OF_SLICES = 10

const clamp = (value: number, low: number, high: number) => Math.min(high, Math.max(low, value))
const countOf = (total: number) => Math.max(1, Math.floor(total))

type ThumbMetrics = {
  /** The height of the thumb, as a fraction of the track. */
  readonly thumbFraction: number
  /** The part of the track above the thumb. */
  readonly topFraction: number
  readonly thumbPx: number
}

export function thumbMetrics(index: number, total: number, trackHeightPx: number): ThumbMetrics {
  const count = countOf(total)
  const thumbFraction = clamp(1 / count, MIN_THUMB_FRACTION, MAX_THUMB_FRACTION)
  const progress = count > 1 ? (clamp(index, 1, count) - 1) / (count - 1) : 0
  return { thumbFraction, topFraction: progress * (1 - thumbFraction), thumbPx: thumbFraction * trackHeightPx }
}

/** `fraction` runs from 0 at the top to 1 at the bottom. */
export function sliceFromTrackFraction(fraction: number, total: number): number {
  const count = countOf(total)
  if (count === 1 || !Number.isFinite(fraction)) return 1
  return 1 + Math.round(clamp(fraction, 0, 1) * (count - 1))
}

export function sliceFromKey(
  key: string,
  index: number,
  total: number,
  options: { readonly horizontal?: boolean } = {},
): number | undefined {
  const count = countOf(total)
  const asked = () => {
    switch (key) {
      case 'ArrowUp': return index - 1
      case 'ArrowDown': return index + 1
      case 'ArrowLeft': return options.horizontal ? index - 1 : undefined
      case 'ArrowRight': return options.horizontal ? index + 1 : undefined
      case 'PageUp': return index - PAGE_OF_SLICES
      case 'PageDown': return index + PAGE_OF_SLICES
      case 'Home': return 1
      case 'End': return count
      default: return undefined
    }
  }
  const slice = asked()
  return slice === undefined ? undefined : clamp(slice, 1, count)
}
