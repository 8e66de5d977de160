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

/** A limit with room for `additional` more bytes, as far as the machine allows it. It is never below the present one. */
export function raisedLimit(additional: number, cached: number, limit: number, memoryGiB: number | undefined): number {
  const needed = cached + additional + SPARE_BYTES
  if (needed <= limit) return limit
  const highest = memoryGiB ? Math.floor(memoryGiB * SHARE_OF_MEMORY * GiB) : LIMIT_WHERE_MEMORY_IS_UNKNOWN
  return Math.max(limit, Math.min(Math.max(needed, LEAST_LIMIT), Math.max(highest, LEAST_LIMIT)))
}

/**
 * Makes room for `needed` bytes in all, of which `additional` are not in the cache yet. Images of other series are
 * dropped if they must be.
 */
export function makeRoomForImages(needed: number, additional = needed): void {
  const { deviceMemory } = navigator as Navigator & { readonly deviceMemory?: number }
  cache.setMaxCacheSize(raisedLimit(additional, cache.getCacheSize(), cache.getMaxCacheSize(), deviceMemory))
  if (!cache.isCacheable(needed)) throw new SegmentationCacheError()
}
