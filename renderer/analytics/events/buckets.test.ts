/*
 * Checks which range name the bucketing functions give at their limits and for numbers that have
 * no range, such as negative ones and NaN.
 */
import { expect, it } from 'vitest'
import {
  bucketCores, bucketCount, bucketDpr, bucketDurationMs, bucketLesionCount, bucketMbPerS, bucketMeasureElapsed,
  bucketSizeBytes, bucketSliceCount, bucketSmallChanges, bucketStudiesOpened,
} from './buckets.ts'

const MIB = 2 ** 20

// Each row joins its names into one text, so that a failure shows the whole row at once. Many
// values sit on both sides of a limit, such as 500 and 501 slices, to tell "upTo" from "below".
it.each<[string, string, string]>([
  ['count', [0, 1, 2, 10, 11, 101].map(bucketCount).join(), '0,1,2-10,2-10,11-100,100+'],
  ['slices', [-1, NaN, 500, 501].map(bucketSliceCount).join(), 'unknown,unknown,101-500,500+'],
  ['lesions', [NaN, 0, 3, 6].map(bucketLesionCount).join(), '1,1,3-5,6+'],
  ['studies', [20, 21].map(bucketStudiesOpened).join(), '6-20,20+'],
  ['changes', [5, 6].map(bucketSmallChanges).join(), '2-5,6+'],
  ['duration', [-5, 999, 1000, 900_000].map(bucketDurationMs).join(), '<1s,<1s,1-5s,15m+'],
  ['time of a measurement', [59_999, 60_000].map(bucketMeasureElapsed).join(), '<1m,1-3m'],
  ['size', [100 * MIB, 512 * MIB, 8192 * MIB, -1].map(bucketSizeBytes).join(), '<0.1GB,0.5-2GB,8GB+,unknown'],
  ['speed', [bucketMbPerS(10 * MIB, 1000), bucketMbPerS(0, 1000), bucketMbPerS(MIB, 0)].join(), '5-20,<5,unknown'],
  ['pixel ratio', [1.124, 1.125].map(bucketDpr).join(), '1,1.25'],
  ['processors', [0, 2.9, 16, 17].map(bucketCores).join(), 'unknown,2,9-16,17+'],
])('%s', (_, buckets, expected) => {
  expect(buckets).toBe(expected)
})
