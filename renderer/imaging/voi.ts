/** The one conversion between a window (centre and width) and the range of values that it spans. */
import type { VoiWindow } from '#shared/window-records.ts'

export type VoiRange = { readonly lower: number; readonly upper: number }

export function windowFromRange({ lower, upper }: VoiRange): VoiWindow {
  return { wl: Math.round((upper + lower) / 2), ww: Math.round(upper - lower) }
}

export function rangeFromWindow({ wl, ww }: VoiWindow): VoiRange {
  return { lower: wl - ww / 2, upper: wl + ww / 2 }
}

export function sameRange(a: VoiRange | undefined, b: VoiRange | undefined): boolean {
  return a !== undefined && b !== undefined && a.lower === b.lower && a.upper === b.upper
}

/** The range of the window that the file itself stores for this image. */
export function ownWindowRange(_imageId: string): VoiRange | undefined {
  return undefined
}
