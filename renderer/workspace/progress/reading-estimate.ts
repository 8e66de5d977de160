/** Estimates how long it takes to read the rest of a disc, although drives speed up, slow down and stall. */

/** How many files have been read at a moment, and how many there are. */
type ReadingSample = { readonly atMs: number; readonly loaded: number; readonly total: number }

export type ReadingEstimate = {
  readonly startedAtMs: number
  /** When the number of read files last rose, and which number it reached. */
  readonly progressAtMs: number
  readonly loaded: number
  readonly filesPerSecond?: number
  readonly secondsLeft?: number
}

const SETTLED_MS = 5000
const SETTLED_FILES = 3
const STALLED_MS = 15_000
/** Older speeds count for less and less. After this time their weight has fallen to about a third. */
const MEMORY_MS = 4000

function speedAfter({ loaded, progressAtMs, filesPerSecond }: ReadingEstimate, sample: ReadingSample): number {
  const elapsedMs = sample.atMs - progressAtMs
  const speed = ((sample.loaded - loaded) * 1000) / elapsedMs
  if (filesPerSecond === undefined) return speed
  const weight = 1 - Math.exp(-elapsedMs / MEMORY_MS)
  return weight * speed + (1 - weight) * filesPerSecond
}

/** The answer lacks `secondsLeft` where nothing can be said: too early, after a stall, or at the end. */
export function nextReadingEstimate(before: ReadingEstimate | undefined, sample: ReadingSample): ReadingEstimate {
  const { atMs, loaded, total } = sample
  // A count that falls is that of another disc.
  if (!before || loaded < before.loaded) return { startedAtMs: atMs, progressAtMs: atMs, loaded }
  const { secondsLeft: _, ...kept } = before
  const hasRisen = loaded > before.loaded && atMs > before.progressAtMs
  const next = hasRisen ? { ...kept, loaded, progressAtMs: atMs, filesPerSecond: speedAfter(before, sample) } : kept
  const isSettled = atMs - next.startedAtMs >= SETTLED_MS && loaded >= SETTLED_FILES
  const isStalled = atMs - next.progressAtMs > STALLED_MS
  if (!next.filesPerSecond || !isSettled || isStalled || loaded >= total) return next
  return { ...next, secondsLeft: (total - loaded) / next.filesPerSecond }
}
