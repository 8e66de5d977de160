/**
 * Counts the slices of a viewport in the order in which one goes through them. The toolkit counts those of a plane through a
 * volume towards the viewer, whichever way the images of the series lead.
 */
import { BaseVolumeViewport, type Types } from '@cornerstonejs/core'
import { leadsAgainst } from '#shared/geometry/slices/slice-way.ts'
import type { Vector3 } from '#shared/geometry/vectors.ts'
import { seriesWayOf } from './target.ts'

type SlicedViewport = Pick<Types.IVolumeViewport, 'getSliceIndex' | 'getNumberOfSlices'>

export function isCountedBackward(viewport: object): boolean {
  if (!(viewport instanceof BaseVolumeViewport)) return false
  const way = seriesWayOf(viewport.getVolumeId() ?? '')
  return way !== undefined && leadsAgainst(viewport.getCamera().viewPlaneNormal as Vector3, way)
}

/** Converts a slice number of the toolkit into one of ours, or the other way round. Both count from 0. */
export const convertSlice = (viewport: SlicedViewport, index: number): number =>
  isCountedBackward(viewport) ? viewport.getNumberOfSlices() - 1 - index : index

/** The slice on screen, counted from 0. */
export const shownSlice = (viewport: SlicedViewport): number => convertSlice(viewport, viewport.getSliceIndex())
