/** Measures which values of an MR volume matter, since the signal has no fixed scale. */

export type MrIntensityRange = {
  /** Background and noise lie below this value. */
  readonly floor: number
  /** The top of the useful signal. A few voxels are brighter. */
  readonly high: number
  /** The value from which colours no longer become brighter. */
  readonly colorHigh: number
  /** The values shown black and white where only the brightest point on each line of sight is shown. */
  readonly mipLo?: number
  readonly mipHi?: number
}

type Values = ArrayLike<number>

/** Used for a volume in which nothing can be measured, such as one with a single value. */
export const MR_FALLBACK_RANGE: MrIntensityRange = { floor: 0, high: 1000, colorHigh: 800 }

const HISTOGRAM_BINS = 1024
const MOST_SAMPLES = 1_000_000
const HIGH_PERCENTILE = 0.995
const MIN_BACKGROUND_SHARE = 0.01
const NOISE_TAIL_FRACTION = 0.1
const TISSUE_COLOR_PERCENTILE = 0.95
const MIP_VESSEL_FLOOR_PERCENTILE = 0.95
const MIP_VESSEL_HIGH_PERCENTILE = 0.998
const MIP_VESSEL_COLOR_PERCENTILE = 0.985
const MIP_WINDOW_LO_PERCENTILE = 0.01
const MIP_WINDOW_HI_PERCENTILE = 0.998
/**
 * How far black lies above the darkest lines of sight. It keeps the air black when the user lowers the window to see
 * faint tissue.
 */
const MIP_WINDOW_LIFT = 0.32

type Histogram = {
  readonly min: number
  readonly max: number
  /** The span of values that each bin holds. */
  readonly width: number
  readonly counts: Float64Array
  readonly total: number
  /** Counts samples from bin `from` on and answers the value at which the wanted number is reached. */
  edge(samples: number, from?: number): number | undefined
}

function histogramOf(samples: Float32Array): Histogram | undefined {
  let [min, max] = [Infinity, -Infinity]
  for (const value of samples) {
    if (value < min) min = value
    if (value > max) max = value
  }
  if (!(max > min)) return undefined
  const width = (max - min) / HISTOGRAM_BINS
  const counts = new Float64Array(HISTOGRAM_BINS)
  for (const value of samples) counts[Math.min(HISTOGRAM_BINS - 1, Math.floor((value - min) / width))]!++
  return {
    min, max, width, counts, total: samples.length,
    edge(wanted, from = 0) {
      for (let bin = from, reached = 0; bin < HISTOGRAM_BINS; bin++) {
        reached += counts[bin]!
        if (reached >= wanted) return min + (bin + 1) * width
      }
      return undefined
    },
  }
}

/** Takes at most about a million voxels, evenly spread, and leaves out those that are not finite. */
function samplesOf(values: Values): Float32Array {
  const stride = Math.max(1, Math.floor(values.length / MOST_SAMPLES))
  const samples = new Float32Array(Math.ceil(values.length / stride))
  let count = 0
  for (let at = 0; at < values.length; at += stride) if (Number.isFinite(values[at])) samples[count++] = values[at]!
  return samples.subarray(0, count)
}

const between = (value: number, low: number, high: number) => Math.min(high, Math.max(low, value))

/** The value at which the noise of the air around the patient ends. */
function floorOf({ min, width, counts, total }: Histogram, high: number): number {
  const searched = Math.max(1, Math.floor(((high - min) * 0.25) / width))
  const peak = counts.subarray(0, searched).reduce((best, count, bin) => (count > counts[best]! ? bin : best), 0)
  const most = min + 0.4 * (high - min)
  if (counts[peak]! < total * MIN_BACKGROUND_SHARE) return Math.min(most, min + 0.02 * (high - min))
  let bin = peak
  while (bin < HISTOGRAM_BINS - 1 && counts[bin]! > NOISE_TAIL_FRACTION * counts[peak]!) bin++
  return Math.min(most, min + (bin + 0.5) * width)
}

/** With `isAngio`, the range covers only the vessels. */
export function computeMrIntensityRange(values: Values, isAngio = false): MrIntensityRange | undefined {
  const histogram = histogramOf(samplesOf(values))
  if (!histogram) return undefined
  const { min, max, width, counts, total, edge } = histogram
  const share = (part: number) => edge(total * part) ?? max
  if (isAngio) {
    const [floor, high] = [share(MIP_VESSEL_FLOOR_PERCENTILE), share(MIP_VESSEL_HIGH_PERCENTILE)]
    if (!(high > floor)) return undefined
    return { floor, high, colorHigh: between(share(MIP_VESSEL_COLOR_PERCENTILE), floor + 0.25 * (high - floor), high) }
  }
  const high = share(HIGH_PERCENTILE)
  const floor = floorOf(histogram, high)
  if (!(high > floor)) return undefined
  const floorBin = between(Math.floor((floor - min) / width), 0, HISTOGRAM_BINS - 1)
  const tissue = counts.subarray(floorBin).reduce((sum, count) => sum + count, 0)
  const colorHigh = edge(tissue * TISSUE_COLOR_PERCENTILE, floorBin) ?? high
  return { floor, high, colorHigh: between(colorHigh, floor + 0.2 * (high - floor), high) }
}

/** About so many lines through the volume are measured. */
const MOST_LINES = 40_000

/**
 * Measures the brightest points on lines from front to back. They are what the user sees, and far brighter than most of
 * the volume.
 */
export function computeMrMipWindow(values: Values, [columns, rows, slices]: readonly [number, number, number]): Pick<Required<MrIntensityRange>, 'mipLo' | 'mipHi'> | undefined {
  const stride = Math.max(1, Math.floor(Math.sqrt((columns * slices) / MOST_LINES)))
  const highest: number[] = []
  for (let slice = 0; slice < slices; slice += stride) {
    for (let column = 0; column < columns; column += stride) {
      let best = -Infinity
      for (let row = 0, at = slice * columns * rows + column; row < rows; row++, at += columns) if (values[at]! > best) best = values[at]!
      if (Number.isFinite(best)) highest.push(best)
    }
  }
  const histogram = histogramOf(Float32Array.from(highest))
  if (!histogram) return undefined
  const { total, max, edge } = histogram
  const [air, mipHi] = [edge(total * MIP_WINDOW_LO_PERCENTILE) ?? max, edge(total * MIP_WINDOW_HI_PERCENTILE) ?? max]
  return mipHi > air ? { mipLo: air + MIP_WINDOW_LIFT * (mipHi - air), mipHi } : undefined
}
