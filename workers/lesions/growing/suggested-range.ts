/** Suggests which range of values belongs to the tissue that the user has clicked on. */

/** The image that was clicked on, row after row. */
type GreyImage = { readonly values: ArrayLike<number>; readonly columns: number; readonly rows: number }

export type SuggestedRange = {
  readonly low: number
  readonly high: number
  /** Mean and standard deviation of the pixels around the click. */
  readonly mean: number
  readonly sd: number
}

const REACH = 3
const DEVIATIONS = 3
const LEAST_SHARE_OF_MEAN = 0.05
/** A region that covers a larger share of the image cannot be a lesion. */
const LARGEST_SHARE = 0.2
const SMALLEST_REGION = 25
const MOST_STEPS = 4

/** `column` and `row` are those of the clicked pixel, from 0. */
export function suggestRange(image: GreyImage, column: number, row: number): SuggestedRange {
  return widened(image, column, row, rangeAround(image, column, row))
}

function rangeAround({ values, columns, rows }: GreyImage, column: number, row: number): SuggestedRange {
  const near: number[] = []
  for (let y = Math.max(0, row - REACH); y <= Math.min(rows - 1, row + REACH); y++) {
    for (let x = Math.max(0, column - REACH); x <= Math.min(columns - 1, column + REACH); x++) near.push(values[y * columns + x]!)
  }
  const mean = near.reduce((sum, value) => sum + value, 0) / near.length
  const sd = Math.sqrt(near.reduce((sum, value) => sum + (value - mean) ** 2, 0) / near.length)
  const half = Math.max(DEVIATIONS * sd, LEAST_SHARE_OF_MEAN * Math.abs(mean))
  return { low: mean - half, high: mean + half, mean, sd }
}

/**
 * The pixels around the click may be more alike than the lesion as a whole. So the range is widened by the values of
 * the region that it finds.
 */
function widened(image: GreyImage, column: number, row: number, around: SuggestedRange): SuggestedRange {
  const { lowest, highest } = limitsOf(image)
  const within = (value: number) => Math.min(highest, Math.max(lowest, value))
  const base = { ...around, low: within(around.low), high: within(around.high) }
  const most = Math.floor(image.columns * image.rows * LARGEST_SHARE)
  let { low, high } = base
  let region = regionAt(image, column, row, low, high, most)
  for (let step = 0; step < MOST_STEPS && region && region.count >= SMALLEST_REGION; step++) {
    const nextLow = Math.max(lowest, Math.min(base.low, region.mean - DEVIATIONS * region.sd))
    const nextHigh = Math.min(highest, Math.max(base.high, region.mean + DEVIATIONS * region.sd))
    if (nextLow >= low - 1e-6 && nextHigh <= high + 1e-6) break
    region = regionAt(image, column, row, nextLow, nextHigh, most)
    if (!region) break
    low = Math.min(low, nextLow)
    high = Math.max(high, nextHigh)
  }
  return { ...base, low, high }
}

function limitsOf({ values, columns, rows }: GreyImage) {
  let [lowest, highest] = [Infinity, -Infinity]
  for (let at = 0; at < columns * rows; at++) {
    const value = values[at]!
    if (value < lowest) lowest = value
    if (value > highest) highest = value
  }
  return { lowest, highest }
}

/** Measures the pixels in this range that are connected with the click. Undefined if there are more than `most`. */
function regionAt({ values, columns, rows }: GreyImage, column: number, row: number, low: number, high: number, most: number) {
  const isInside = (at: number) => values[at]! >= low && values[at]! <= high
  const start = row * columns + column
  if (!isInside(start)) return { count: 0, mean: values[start]!, sd: 0 }
  const isFound = new Uint8Array(columns * rows)
  const found = [start]
  isFound[start] = 1
  const visit = (at: number) => {
    if (isFound[at] || !isInside(at)) return
    isFound[at] = 1
    found.push(at)
  }
  let [sum, squares] = [0, 0]
  for (let next = 0; next < found.length; next++) {
    if (found.length > most) return undefined
    const at = found[next]!
    const x = at % columns
    sum += values[at]!
    squares += values[at]! ** 2
    if (x > 0) visit(at - 1)
    if (x < columns - 1) visit(at + 1)
    if (at >= columns) visit(at - columns)
    if (at < columns * (rows - 1)) visit(at + columns)
  }
  const mean = sum / found.length
  return { count: found.length, mean, sd: Math.sqrt(Math.max(0, squares / found.length - mean ** 2)) }
}
