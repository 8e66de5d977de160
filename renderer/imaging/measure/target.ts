import { cache, utilities } from '@cornerstonejs/core'
import type { Vector3 } from '#shared/geometry/vectors.ts'
import { placeInPatient, pointOfPlace, type VolumeGrid } from '#shared/geometry/volume-grid.ts'
import type { ImageId } from '../headers/image-id.ts'

/** What is noted on each volume in the toolkit's cache. */
export type VolumeDetails = {
  /** An image of the series, from which everything else about the volume is read. */
  readonly like: ImageId
  readonly grid: VolumeGrid
  /** Leads from the first image of the series to the last, in mm. */
  readonly seriesWay: Vector3
}

const detailsOf = (volumeId: string) => cache.getVolume(volumeId)?.additionalDetails as Partial<VolumeDetails> | undefined

export const seriesWayOf = (volumeId: string): Vector3 | undefined => detailsOf(volumeId)?.seriesWay

/**
 * An image that tells the modality and the pixel size of a volume. The computed slices of a volume belong to no file
 * and have no header.
 */
export function imageLike(volumeId: string): ImageId | undefined {
  return detailsOf(volumeId)?.like ?? cache.getVolume(volumeId)?.imageIds[0]
}

/**
 * The toolkit's tools store their figures under the name of an image or a volume. Answers the image, or one that stands
 * for the volume.
 */
export function imageOfTarget(target: string): ImageId {
  const [, imageId] = /^imageId:(.*)$/.exec(target) ?? []
  return imageId ?? imageLike(utilities.getVolumeId(target)) ?? ''
}

/**
 * Where the points of a drawing truly lie in the patient, which is what has to be measured. The planes of a series with a
 * tilted gantry are askew, and show them elsewhere. The target is an image or a volume, also by its bare id.
 */
export function placesInPatient(target: string, points: readonly Vector3[]): readonly Vector3[] {
  const grid = detailsOf(utilities.getVolumeId(target))?.grid
  return grid?.lean ? points.map((point) => placeInPatient(grid, point)) : points
}

/** The opposite of `placesInPatient`: where the planes of the volume show what lies at this place in the patient. */
export function pointOnPlanes(volumeId: string, place: Vector3): Vector3 {
  const grid = detailsOf(volumeId)?.grid
  return grid ? pointOfPlace(grid, place) : place
}
