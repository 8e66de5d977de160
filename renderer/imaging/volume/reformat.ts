/** A series in a plane other than its own, in the same cell and with the same window. */
import { Enums, type Types } from '@cornerstonejs/core'
import { attachViewportTools } from '../tools/tool-groups.ts'
import { cellView, type Presentation } from '../stack/cell-view.ts'
import { keepWithinGreys } from '../stack/grey-tables.ts'
import { enableOrthographicViewport, getEnabledViewport } from '../stack/viewports.ts'
import type { SeriesVolume } from './series-volume.ts'
import { untilVolumeDrawn } from './toolkit-volume.ts'

export type Plane = 'axial' | 'sagittal' | 'coronal'

const AXIS: Record<Plane, Enums.OrientationAxis> = {
  axial: Enums.OrientationAxis.AXIAL,
  sagittal: Enums.OrientationAxis.SAGITTAL,
  coronal: Enums.OrientationAxis.CORONAL,
}

/** Shows nothing yet. */
export function enablePlaneViewport(element: HTMLDivElement, viewportId: string, plane: Plane): Types.IVolumeViewport {
  return enableOrthographicViewport(element, viewportId, AXIS[plane])
}

/** The toolkit steps by half the mean side of a voxel: where the images lie far apart, a thick slice would step over what is thin. */
function lookCloselyThrough(volume: Types.VolumeActor): void {
  const mapper = volume.getMapper()
  mapper?.setSampleDistance(Math.min(...mapper.getInputData().getSpacing()) / 2)
}

export const putVolumeInPlane = (viewport: Types.IVolumeViewport, volumeId: string): Promise<void> =>
  viewport.setVolumes([{
    volumeId,
    callback({ volumeActor }) {
      keepWithinGreys(volumeActor)
      lookCloselyThrough(volumeActor)
    },
  }])

/** How a plane was looked at, and where. */
export type ReformatView = Presentation & ReformatSlice

type Reformat = {
  readonly element: HTMLDivElement
  readonly viewportId: string
  readonly plane: Plane
  /** Without one the plane opens in its middle, with the window that is on screen. */
  readonly view?: ReformatView
  /** The viewport is about to be made anew. */
  readonly onReplace: () => void
}

/** 0-based. */
export type ReformatSlice = { readonly index: number; readonly total: number }

/** Nothing when the cell has meanwhile come to show something else. */
export async function showReformat(
  { element, viewportId, plane, view, onReplace }: Reformat,
  { volumeId }: SeriesVolume,
): Promise<ReformatSlice | undefined> {
  const { range, inverted } = view ?? cellView(viewportId)?.presentation() ?? {}
  onReplace()
  const viewport = enablePlaneViewport(element, viewportId, plane)
  await putVolumeInPlane(viewport, volumeId)
  await untilVolumeDrawn(volumeId)
  if (getEnabledViewport(viewportId) !== viewport) return undefined
  const shown = cellView(viewportId)
  shown?.present(view ?? { range, inverted })
  // Correcting the tilt adds as much before the planes that were there as behind them.
  if (view) await shown?.showSlice(view.index + Math.round((viewport.getNumberOfSlices() - view.total) / 2))
  attachViewportTools(viewportId)
  return { index: viewport.getSliceIndex(), total: viewport.getNumberOfSlices() }
}
