/** Replaces numbers by the name of the range that they fall into. No other form of a number leaves the machine. */

type Bound = readonly [limit: number, name: string]

/**
 * A bucketing function that also carries all the names it can answer. The event table builds its
 * lists from `names`, so a range added here is accepted there too.
 */
type Ranges<Name extends string> = {
  (value: number | undefined): Name
  readonly names: readonly Name[]
}

/** Whether a range includes its limit: "upTo" does, "below" does not. */
type Kind = 'upTo' | 'below'

/** The name for numbers that have no range, and the limits within which numbers have one. */
type Invalid<Name extends string> = { readonly name: Name; readonly below?: number; readonly upTo?: number }

/**
 * The `const` type parameters keep the names as literal types, so a result can be checked against
 * the words of an event. `bounds` must rise, because the first limit that fits wins.
 */
function ranges<const Bounds extends readonly Bound[], const Last extends string, const None extends string>(
  kind: Kind,
  bounds: Bounds,
  last: Last,
  invalid: Invalid<None>,
): Ranges<Bounds[number][1] | Last | None> {
  // Left out, both limits are -Infinity and refuse no finite number.
  const { name, below = -Infinity, upTo = -Infinity } = invalid
  const nameOf = (value: number | undefined) => {
    // `below` refuses smaller values, while `upTo` refuses its own limit too: with `upTo: 0`, a
    // screen width of 0 has no range.
    if (value === undefined || !Number.isFinite(value) || value < below || value <= upTo) return name
    return bounds.find(([limit]) => (kind === 'upTo' ? value <= limit : value < limit))?.[1] ?? last
  }
  // The set drops repeats, since the name for invalid numbers may also be a range, like "0" in
  // `bucketCount`.
  return Object.assign(nameOf, { names: [...new Set([name, ...bounds.map((bound) => bound[1]), last])] })
}

export const bucketCount = ranges('upTo', [[0, '0'], [1, '1'], [10, '2-10'], [100, '11-100']], '100+', { name: '0' })
export const bucketSliceCount = ranges(
  'upTo', [[0, '0'], [1, '1'], [10, '2-10'], [100, '11-100'], [500, '101-500']], '500+', { name: 'unknown', below: 0 },
)
/**
 * Zero and negative counts fit the first limit and become "1".
 */
export const bucketLesionCount = ranges('upTo', [[1, '1'], [2, '2'], [5, '3-5']], '6+', { name: '1' })
export const bucketStudiesOpened = ranges('upTo', [[0, '0'], [1, '1'], [5, '2-5'], [20, '6-20']], '20+', { name: '0' })
export const bucketSmallChanges = ranges('upTo', [[0, '0'], [1, '1'], [5, '2-5']], '6+', { name: '0' })
/** The number of frames in one file. */
export const bucketFrames = ranges('upTo', [[1, '1'], [10, '2-10'], [100, '11-100']], '100+', { name: '1' })

export const bucketDurationMs = ranges(
  'below',
  [[1000, '<1s'], [5000, '1-5s'], [15_000, '5-15s'], [60_000, '15-60s'], [300_000, '1-5m'], [900_000, '5-15m']],
  '15m+',
  { name: '<1s' },
)
export const bucketMeasureElapsed = ranges('below', [[60_000, '<1m'], [180_000, '1-3m'], [600_000, '3-10m']], '10m+', { name: '<1m' })
export const bucketThumbnailMs = ranges('below', [[50, '<50'], [200, '50-200'], [1000, '200-1000']], '>1000', { name: '<50' })
export const bucketCineFps = ranges('below', [[5, '<5'], [15, '5-15'], [30, '15-30']], '30+', { name: 'unknown', upTo: 0 })

const GIB = 2 ** 30
export const bucketSizeBytes = ranges(
  'below', [[0.1 * GIB, '<0.1GB'], [0.5 * GIB, '0.1-0.5GB'], [2 * GIB, '0.5-2GB'], [8 * GIB, '2-8GB']], '8GB+', { name: 'unknown', below: 0 },
)
/**
 * Speeds are worked out in `bucketMbPerS`: 10 MiB in 1000 ms is 10 and gives "5-20", while a time
 * of 0 gives "unknown" instead of a division by zero.
 */
const bucketSpeed = ranges('below', [[5, '<5'], [20, '5-20'], [50, '20-50'], [100, '50-100']], '100+', { name: 'unknown', below: 0 })
/** How fast files came, in MiB per second. */
export const bucketMbPerS = Object.assign((bytes: number, ms: number) => bucketSpeed(ms > 0 ? bytes / 2 ** 20 / (ms / 1000) : undefined), {
  names: bucketSpeed.names,
})

export const bucketDeviceMemoryGb = ranges('below', [[2, '0-2'], [4, '2-4'], [8, '4-8'], [16, '8-16']], '16+', { name: 'unknown', upTo: 0 })
/**
 * Each limit is one above the last whole number of its range: 16 is below 17, so it gives "9-16".
 */
export const bucketCores = ranges('below', [[2, '1'], [3, '2'], [5, '3-4'], [9, '5-8'], [17, '9-16']], '17+', { name: 'unknown', below: 1 })
export const bucketScreenWidth = ranges(
  'below', [[1280, '<1280'], [1920, '1280-1919'], [2560, '1920-2559'], [3840, '2560-3839']], '3840+', { name: 'unknown', upTo: 0 },
)
/**
 * The limits lie halfway between common scales, so 1.124 counts as 1 and 1.125 as 1.25.
 */
export const bucketDpr = ranges('below', [[1.125, '1'], [1.375, '1.25'], [1.75, '1.5'], [2.25, '2']], '2+', { name: 'unknown', upTo: 0 })
