import { getInstanceFrameCount, pickDisplayableInstances } from '#shared/images/instance-predicates.ts'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import type { IndexSeries } from '#shared/studies/study-index.ts'
import { headerOfImage, imageIdsOfInstance, numbersOf } from '../../imaging/index.ts'

/** The answers by the series that was asked for. */
const known = new WeakMap<IndexSeries, IndexSeries>()

/**
 * Answers the series with a record for each frame that says where the frame lies in the patient. If one file holds many
 * frames, only its header has their positions. Until all headers are in memory, the series is answered as it is.
 */
export function withPlacedFrames(series: IndexSeries): IndexSeries {
  const placed = known.get(series)
  if (placed) return placed
  const images = pickDisplayableInstances(series.instances)
  const films = images.filter((image) => getInstanceFrameCount(image) > 1)
  if (!films.every(headerOf)) return series
  const found = films.some((film) => headerOf(film)?.ImagePositionPatient) ? { ...series, instances: images.flatMap(framesOf) } : series
  known.set(series, found)
  return found
}

const headerOf = (image: InstanceRecord) => headerOfImage(imageIdsOfInstance(image)[0]!)

const framesOf = (image: InstanceRecord): readonly InstanceRecord[] =>
  getInstanceFrameCount(image) === 1 ? [image] : imageIdsOfInstance(image).map((imageId) => {
    const { ImagePositionPatient, ImageOrientationPatient } = headerOfImage(imageId) ?? {}
    const place = { imagePositionPatient: numbersOf(ImagePositionPatient), imageOrientationPatient: numbersOf(ImageOrientationPatient) }
    return { ...image, numberOfFrames: 1, ...place } as unknown as InstanceRecord
  })
