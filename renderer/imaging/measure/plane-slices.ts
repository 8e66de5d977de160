/**
 * Counts the slices of a viewport in the order in which one goes through them. The toolkit counts those of a plane through a
 * volume towards the viewer, whichever way the images of the series lead.
 */
import { BaseVolumeViewport, utilities, type Types } from '@cornerstonejs/core'
import { leadsAgainst } from '#shared/geometry/slices/slice-way.ts'
import { dot, type Vector3 } from '#shared/geometry/vectors.ts'
import { seriesWayOf } from './target.ts'

type SlicedViewport = Pick<Types.IVolumeViewport, 'getSliceIndex' | 'getNumberOfSlices'>

export function isCountedBackward(viewport: object): boolean {
  if (!(viewport instanceof BaseVolumeViewport)) return false
  const way = seriesWayOf(viewport.getVolumeId() ?? '')
  return way !== undefined && leadsAgainst(viewport.getCamera().viewPlaneNormal as Vector3, way)
}

/** Converts an index of the toolkit, which counts from 0, into the number of a slice, which counts from 1. */
export const sliceOfIndex = (viewport: SlicedViewport, index: number): number =>
  isCountedBackward(viewport) ? viewport.getNumberOfSlices() - index : index + 1

/** The opposite of `sliceOfIndex`. */
export const indexOfSlice = (viewport: SlicedViewport, slice: number): number =>
  isCountedBackward(viewport) ? viewport.getNumberOfSlices() - slice : slice - 1

/** The number of the slice on screen. */
export const shownSlice = (viewport: SlicedViewport): number => sliceOfIndex(viewport, viewport.getSliceIndex())

/** The toolkit's index of the slice that would pass nearest to the point if the volume had no end. */
function indexThrough(viewport: Types.IVolumeViewport, point: Vector3): number {
  const { min, max, viewPlaneNormal } = utilities.getVolumeSliceRangeInfo(viewport, viewport.getVolumeId()).sliceRange
  return max > min ? Math.round(((dot(point, viewPlaneNormal as Vector3) - min) / (max - min)) * (viewport.getNumberOfSlices() - 1)) : 0
}

/** The slice of a volume's plane that passes nearest to the point. Absent where the point lies outside of the volume. */
export function sliceThrough(viewport: Types.IVolumeViewport, point: Vector3): number | undefined {
  const index = indexThrough(viewport, point)
  return index >= 0 && index < viewport.getNumberOfSlices() ? sliceOfIndex(viewport, index) : undefined
}

/** The same, but the outermost slice for a point outside of the volume. */
export const nearestSlice = (viewport: Types.IVolumeViewport, point: Vector3): number =>
  sliceOfIndex(viewport, Math.min(Math.max(indexThrough(viewport, point), 0), viewport.getNumberOfSlices() - 1))
