import { valueUnitOf } from '../headers/value-unit.ts'
import type { ImageId } from '../headers/image-id.ts'
import { toMeasure, type ToMeasure } from './length-unit.ts'
import { isInColour, readValues, type Region } from './region-values.ts'
import { placesInPatient } from './target.ts'

/** The figures of a region, under the names that the toolkit's tools use for them. */
export type RegionStatistics = {
  /** Mean, minimum and maximum are not finite where no pixel has its centre in the region. */
  readonly mean: number
  readonly stdDev: number
  readonly min: number
  readonly max: number
  /** The four figures above mean nothing then. */
  readonly isInColour: boolean
  /** What the area is to be measured with, and the image by which that is calibrated. */
  readonly outline: ToMeasure
  readonly imageId: ImageId
  /** The unit of the values, as `valueUnitOf` tells it. */
  readonly modalityUnit: string
}

export function regionStatistics(region: Region): RegionStatistics {
  let count = 0
  let min = Infinity
  let max = -Infinity
  let sum = 0
  let squares = 0
  // Differences from the first value are summed, since the squares of large numbers would leave no digits for them.
  let base = NaN
  readValues(region, (values) => {
    if (Number.isNaN(base)) base = Array.prototype.find.call(values, Number.isFinite) ?? NaN
    // Variables that belong to this inner function alone make the loop several times as fast.
    const from = base
    let [ownSum, ownSquares, least, greatest] = [0, 0, min, max]
    for (let at = 0; at < values.length; at++) {
      const value = values[at]!
      if (!Number.isFinite(value)) continue
      const difference = value - from
      count++
      ownSum += difference
      ownSquares += difference * difference
      if (value < least) least = value
      if (value > greatest) greatest = value
    }
    sum += ownSum
    squares += ownSquares
    min = least
    max = greatest
  })
  const { outline, grid: { imageId = '' }, imageOrVolume } = region
  return {
    mean: base + sum / count,
    stdDev: Math.sqrt(Math.max(0, squares / count - (sum / count) ** 2)),
    min,
    max,
    isInColour: isInColour(region),
    outline: toMeasure(imageId, placesInPatient(imageOrVolume, outline)),
    imageId,
    modalityUnit: valueUnitOf(imageId),
  }
}
