/** How fast the files of the open source came, for the pages' figures on opening. */
import type { OpenReadStats } from '#shared/studies/scan-records.ts'
import { perWindow } from '../core/window-scope.ts'

const NOTHING_READ: OpenReadStats = { bytes: 0, ms: 0, hits: 0, misses: 0 }

const stats = perWindow(() => ({ reads: NOTHING_READ }))

export const openReadStats = (): OpenReadStats => stats().reads

export function resetOpenReadStats(): void {
  stats().reads = NOTHING_READ
}

/** Counts a file that was read. `ms` is how long that took, and is left out if the file was in memory already. */
export function noteOpenRead(size: number, ms?: number): void {
  const { bytes, ms: msBefore, hits, misses } = stats().reads
  const isHit = ms === undefined
  stats().reads = { bytes: bytes + size, ms: msBefore + (ms ?? 0), hits: hits + Number(isHit), misses: misses + Number(!isHit) }
}
