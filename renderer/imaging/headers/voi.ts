/**
 * The one conversion between a window (centre and width) and the range of values that it spans. The toolkit's own turns
 * 40/80 into 0 to 79.
 */
import type { VoiWindow } from '#shared/windows/window-records.ts'

export type VoiRange = { readonly lower: number; readonly upper: number }

/** A window narrower than this belongs to values that are fractions, such as those of a dose, an uptake or a map in mm²/s. */
export const NARROW_WINDOW = 10

/**
 * Rounds to whole numbers, unless the window is narrow: rounding would make it another one. `typed` is the window that the user has
 * entered last. As long as the range is that one, it keeps its numbers.
 */
export function windowFromRange({ lower, upper }: VoiRange, typed?: VoiWindow): VoiWindow {
  if (typed && sameRange(rangeFromWindow(typed), { lower, upper })) return typed
  const width = upper - lower
  const decimals = width > 0 && width < NARROW_WINDOW ? Math.min(9, 2 - Math.floor(Math.log10(width))) : 0
  const rounded = (value: number) => (decimals ? Number(value.toFixed(decimals)) : Math.round(value))
  return { wl: rounded((upper + lower) / 2), ww: rounded(width) }
}

export function rangeFromWindow({ wl, ww }: VoiWindow): VoiRange {
  return { lower: wl - ww / 2, upper: wl + ww / 2 }
}

export function sameRange(a: VoiRange | undefined, b: VoiRange | undefined): boolean {
  return a !== undefined && b !== undefined && a.lower === b.lower && a.upper === b.upper
}
