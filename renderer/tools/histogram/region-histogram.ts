import { drawnOn, isInColour, isShownSomewhere, readValues, regionOf, valueUnitOf, type Annotation } from '../../imaging/index.ts'
import { toolOfAnnotation } from '../records/tools.ts'
import { createHistogram, type Histogram } from './histogram.ts'

export type RegionHistogram = {
  readonly histogram: Histogram
  /** The unit of the values, such as HU. It is empty where the file names none. */
  readonly unit: string
}

/**
 * Whether a histogram can be made of this drawing. It must be a region in a cell that is on screen. A region drawn by hand
 * must also be closed, and lie on an acquired image rather than on a rebuilt plane.
 */
export function isMeasurable(annotation: Annotation): boolean {
  const { metadata, data } = annotation
  const imageOrVolume = drawnOn(annotation)
  const region = toolOfAnnotation(metadata?.toolName)?.region
  if (!region || !imageOrVolume || !isShownSomewhere(imageOrVolume)) return false
  return region !== 'freehand' || (data.contour?.closed === true && imageOrVolume === metadata?.referencedImageId)
}

/**
 * Counts the values in a region that the user has drawn. Answers undefined while its image is not in memory, and null where
 * it is in colour.
 */
export function histogramOf(annotation: Annotation): RegionHistogram | null | undefined {
  const region = regionOf(annotation)
  if (!region) return undefined
  if (isInColour(region)) return null
  const histogram = createHistogram()
  readValues(region, histogram.add)
  return { histogram: histogram.finish(), unit: valueUnitOf(region.grid.imageId ?? '') }
}
