/** The parts of images that a presentation state wants to be seen. Every one names some, as a rule the whole image. */
import { eachItem, type DicomDataSet } from '#shared/dicom/dicom-data-set.ts'
import { getInt32Array } from '#shared/dicom/dicom-values.ts'
import type { DisplayedArea } from '#shared/dicom/object-records.ts'
import { referencedImages } from './referenced-images.ts'

const TOP_LEFT = 0x00700052
const BOTTOM_RIGHT = 0x00700053

export function readDisplayedAreas(dataSet: DicomDataSet, sequence: number): readonly DisplayedArea[] {
  const areas: DisplayedArea[] = []
  // They name the same images as the rest of the file does, which has counted them already.
  const reading = { partial: false, truncated: false, images: 0 }
  for (const item of eachItem(dataSet, sequence)) {
    const images = referencedImages(item, reading)
    if (reading.truncated) break
    const [x, y] = getInt32Array(item, TOP_LEFT)
    const [otherX, otherY] = getInt32Array(item, BOTTOM_RIGHT)
    if (!images || x === undefined || y === undefined || otherX === undefined || otherY === undefined) continue
    // The upper left corner is that of the screen. In an image that is flipped or rotated it is another one.
    areas.push({ ...images, from: [Math.min(x, otherX), Math.min(y, otherY)], to: [Math.max(x, otherX), Math.max(y, otherY)] })
  }
  return areas
}
