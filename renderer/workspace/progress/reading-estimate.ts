/** How long a source will still be read. Drives speed up, slow down and stall. */

/** Files read, of all files. */
type ReadingSample = { readonly atMs: number; readonly loaded: number; readonly total: number }

export type ReadingEstimate = {
  readonly startedAtMs: number
  /** When the count last rose, and to what. */
  readonly progressAtMs: number
  readonly loaded: number
  readonly filesPerSecond?: number
  readonly secondsLeft?: number
}

const SETTLED_MS = 5000
const SETTLED_FILES = 3
const STALLED_MS = 15_000
/** Older speeds count for less and less. */
const MEMORY_MS = 4000

function speedAfter({ loaded, progressAtMs, filesPerSecond }: ReadingEstimate, sample: ReadingSample): number {
  const elapsedMs = sample.atMs - progressAtMs
  const speed = ((sample.loaded - loaded) * 1000) / elapsedMs
  if (filesPerSecond === undefined) return speed
  const weight = 1 - Math.exp(-elapsedMs / MEMORY_MS)
  return weight * speed + (1 - weight) * filesPerSecond
}

/** Without `secondsLeft` there is nothing to say: too early, stalled, or done. */
export function nextReadingEstimate(before: ReadingEstimate | undefined, sample: ReadingSample): ReadingEstimate {
  const { atMs, loaded, total } = sample
  // A count that falls begins again: the files are listed, and now their contents are read.
  if (!before || loaded < before.loaded) return { startedAtMs: atMs, progressAtMs: atMs, loaded }
  const { secondsLeft: _, ...kept } = before
  const hasRisen = loaded > before.loaded && atMs > before.progressAtMs
  const next = hasRisen ? { ...kept, loaded, progressAtMs: atMs, filesPerSecond: speedAfter(before, sample) } : kept
  const isSettled = atMs - next.startedAtMs >= SETTLED_MS && loaded >= SETTLED_FILES
  const isStalled = atMs - next.progressAtMs > STALLED_MS
  if (!next.filesPerSecond || !isSettled || isStalled || loaded >= total) return next
  return { ...next, secondsLeft: (total - loaded) / next.filesPerSecond }
}
