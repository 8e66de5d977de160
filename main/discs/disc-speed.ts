/** Finds out whether a disc is slow to read, as a scratched one is. */
import { SLOW_MS } from '../files/open-read-stats.ts'

/** The drive may still be starting, so these reads are no measure. */
const FIRST_READS = 2
const MEASURED_READS = 5

export type DiscSpeed = {
  note(readMs: number): void
  /** Once true, this stays so. */
  isSlow(): boolean
}

export function createDiscSpeed(): DiscSpeed {
  let reads = -FIRST_READS
  let totalMs = 0
  let isSlow = false
  return {
    note(readMs) {
      if (++reads <= 0) return
      totalMs += readMs
      isSlow ||= reads >= MEASURED_READS && totalMs / reads >= SLOW_MS
    },
    isSlow: () => isSlow,
  }
}
