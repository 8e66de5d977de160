/** How often each value occurs in a region. */

export type Histogram = {
  /** These four speak for every value. */
  readonly count: number
  readonly min: number
  readonly max: number
  readonly mean: number
  /** From the least value to the greatest; a single one where they are the same. */
  readonly bins: readonly number[]
  /** The bins hold only every second, fourth... value. */
  readonly isSampled: boolean
}

const BINS = 64
const MOST_KEPT = 200_000

/** Takes in values, some at a time, and keeps only so many of them as the bins need to have the right shape. */
export function createHistogram(): { add(values: ArrayLike<number>): void; finish(): Histogram } {
  let kept = new Float32Array(1024)
  let keptCount = 0
  /** Kept is each value whose number is a multiple of it. */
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
      // Variables of this function alone are several times as fast.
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
