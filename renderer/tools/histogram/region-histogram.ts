import { drawnOn, isShownSomewhere, readValues, regionOf, valueUnitOf, type Annotation } from '../../imaging/index.ts'
import { toolOfAnnotation } from '../records/tools.ts'
import { createHistogram, type Histogram } from './histogram.ts'

export type RegionHistogram = {
  readonly histogram: Histogram
  /** Of the values; may be empty. */
  readonly unit: string
}

/** A region on an image or a plane that is on screen. One drawn by hand must be closed, and lie on an image. */
export function isMeasurable(annotation: Annotation): boolean {
  const { metadata, data } = annotation
  const imageOrVolume = drawnOn(annotation)
  const region = toolOfAnnotation(metadata?.toolName)?.region
  if (!region || !imageOrVolume || !isShownSomewhere(imageOrVolume)) return false
  return region !== 'freehand' || (data.contour?.closed === true && imageOrVolume === metadata?.referencedImageId)
}

/** Nothing while the image is not in memory. */
export function histogramOf(annotation: Annotation): RegionHistogram | undefined {
  const region = regionOf(annotation)
  if (!region) return undefined
  const histogram = createHistogram()
  readValues(region, histogram.add)
  return { histogram: histogram.finish(), unit: valueUnitOf(region.grid.imageId ?? '') }
}
