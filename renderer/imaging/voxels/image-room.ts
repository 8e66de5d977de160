/**
 * Makes room for decoded images. Past its limit the toolkit's cache silently drops the oldest images, even those of a
 * volume that is just being loaded. So the need is compared with the limit first.
 */
import { cache } from '@cornerstonejs/core'
import { SegmentationCacheError } from './volume-errors.ts'

const GiB = 2 ** 30
/** Room for the images that come on screen meanwhile. */
const SPARE_BYTES = 128 * 2 ** 20
const LEAST_LIMIT = 3 * GiB
const LIMIT_WHERE_MEMORY_IS_UNKNOWN = 8 * GiB
const SHARE_OF_MEMORY = 0.65

const memoryGiB = () => (navigator as Navigator & { readonly deviceMemory?: number }).deviceMemory

/** A limit with room for `additional` more bytes, as far as the machine allows it. It is never below the present one. */
export function raisedLimit(additional: number, cached: number, limit: number, memoryGiB: number | undefined): number {
  const needed = cached + additional + SPARE_BYTES
  if (needed <= limit) return limit
  const highest = memoryGiB ? Math.floor(memoryGiB * SHARE_OF_MEMORY * GiB) : LIMIT_WHERE_MEMORY_IS_UNKNOWN
  return Math.max(limit, Math.min(needed, Math.max(highest, LEAST_LIMIT)))
}

/**
 * Makes room for `needed` bytes in all, of which `additional` are not in the cache yet. Images of other series are
 * dropped if they must be.
 */
export function makeRoomForImages(needed: number, additional = needed): void {
  cache.setMaxCacheSize(raisedLimit(additional, cache.getCacheSize(), cache.getMaxCacheSize(), memoryGiB()))
  if (!cache.isCacheable(needed)) throw new SegmentationCacheError()
}

/**
 * Other programs have most of a small computer's memory, and the system ends a page that wants too much. With 8 GiB and
 * more the toolkit's own limit is right: a smaller one would keep long series from being read in advance.
 */
export function spareSmallComputer(): void {
  const memory = memoryGiB() ?? Infinity
  if (memory < 8) cache.setMaxCacheSize((memory * GiB) / 8)
}
