/** Counts how often each value occurs in a region. */

export type Histogram = {
  /** Number, least, greatest and mean are those of all values, even if `isSampled`. */
  readonly count: number
  readonly min: number
  readonly max: number
  readonly mean: number
  /** How many values lie in each of 64 equal parts from the least to the greatest. A single bin if all values are the same. */
  readonly bins: readonly number[]
  /** Whether there were so many values that only every second one, or every fourth and so on, went into the bins. */
  readonly isSampled: boolean
}

const BINS = 64
const MOST_KEPT = 200_000

/**
 * Takes values in several portions. The bins can only be filled at the end, when least and greatest value are known. Until
 * then only some of the values are kept, enough for the bins to have the right shape.
 */
export function createHistogram(): { add(values: ArrayLike<number>): void; finish(): Histogram } {
  let kept = new Float32Array(1024)
  let keptCount = 0
  /** Only every so many-th value is kept. This doubles each time that there is no more room. */
  let stride = 1
  let nextKept = 0
  let count = 0
  let sum = 0
  let min = Infinity
  let max = -Infinity

  const keep = (value: number) => {
    if (keptCount === kept.length && kept.length < MOST_KEPT) {
      const larger = new Float32Array(Math.min(MOST_KEPT, kept.length * 2))
      larger.set(kept)
      kept = larger
    } else if (keptCount === kept.length) {
      stride *= 2
      keptCount /= 2
      for (let at = 0; at < keptCount; at++) kept[at] = kept[at * 2]!
    }
    kept[keptCount++] = value
    nextKept = count + stride
  }

  return {
    add(values) {
      // Local variables make this loop several times as fast as those that are shared with `finish`.
      let [ownSum, least, greatest] = [0, min, max]
      for (let at = 0; at < values.length; at++) {
        const value = values[at]!
        if (!Number.isFinite(value)) continue
        if (count === nextKept) keep(value)
        count++
        ownSum += value
        if (value < least) least = value
        if (value > greatest) greatest = value
      }
      sum += ownSum
      min = least
      max = greatest
    },
    finish() {
      if (count === 0) return { count, min: 0, max: 0, mean: 0, bins: [], isSampled: false }
      const isSampled = keptCount < count
      const about = { count, min, max, mean: sum / count, isSampled }
      if (min === max) return { ...about, bins: [count] }
      const bins = Array.from({ length: BINS }, () => 0)
      for (const value of kept.subarray(0, keptCount)) {
        const bin = Math.floor(((value - min) / (max - min)) * BINS)
        bins[Math.min(BINS - 1, Math.max(0, bin))]!++
      }
      return { ...about, bins }
    },
  }
}
