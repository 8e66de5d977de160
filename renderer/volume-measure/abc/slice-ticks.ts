/** Computes the ticks below the slider for the slices. They show the slice on screen and the marked range. */
export type Tick = 'current' | 'range' | 'idle'

type Ticks = { readonly total: number; readonly current: number; readonly first: number | undefined; readonly last: number | undefined }

const TICK_COUNT = 36

/** Slices are counted from 1. A series with fewer slices than ticks leaves some ticks idle. */
export function buildAbc2SliceTicks({ total, current, first, last }: Ticks): readonly Tick[] {
  const marks = [first, last].filter((slice) => slice !== undefined)
  const [from, to] = [Math.min(...marks), Math.max(...marks)]
  const shown = Math.min(Math.max(current, 1), total)
  return Array.from({ length: TICK_COUNT }, (_, tick) => {
    const start = Math.floor((tick * total) / TICK_COUNT) + 1
    const end = Math.floor(((tick + 1) * total) / TICK_COUNT)
    if (start > end) return 'idle'
    if (shown >= start && shown <= end) return 'current'
    return to >= start && from <= end ? 'range' : 'idle'
  })
}
