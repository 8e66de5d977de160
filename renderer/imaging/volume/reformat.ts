/** Shows a series in a plane other than its own, in the same cell and with the same window. */
import { Enums, type Types } from '@cornerstonejs/core'
import type { Vector3 } from '#shared/geometry/vectors.ts'
import { nearestSlice, shownSlice } from '../measure/plane-slices.ts'
import { pointOnPlanes } from '../measure/target.ts'
import { attachViewportTools } from '../tools/tool-groups.ts'
import { centreAt, isMoved, type ToolkitViewport } from '../stack/camera.ts'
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

/** Makes a viewport for a plane through a volume. It shows nothing until it is given the volume. */
export function enablePlaneViewport(element: HTMLDivElement, viewportId: string, plane: Plane): Types.IVolumeViewport {
  return enableOrthographicViewport(element, viewportId, AXIS[plane])
}

/**
 * Makes thick slices sample the volume finely enough. The toolkit steps by half the mean side of a voxel: where the
 * images lie far apart, it would step over thin structures.
 */
function sampleFinely(volume: Types.VolumeActor): void {
  const mapper = volume.getMapper()
  mapper?.setSampleDistance(Math.min(...mapper.getInputData().getSpacing()) / 2)
}

export const putVolumeInPlane = (viewport: Types.IVolumeViewport, volumeId: string): Promise<void> =>
  viewport.setVolumes([{
    volumeId,
    callback({ volumeActor }) {
      keepWithinGreys(volumeActor)
      sampleFinely(volumeActor)
    },
  }])

/**
 * What is needed to show a plane again as it was. Its slice and position go by the point of the patient in the middle of the cell, since the next
 * volume may hold more images, or others.
 */
export type ReformatView = Presentation & { readonly middle: Vector3 | undefined }

type Reformat = {
  readonly element: HTMLDivElement
  readonly viewportId: string
  readonly plane: Plane
  /** How to present the plane. It opens in its middle unless this names a point. */
  readonly view: Partial<ReformatView>
  /** Called just before the viewport is made anew. */
  readonly onReplace: () => void
}

/** Shows a rebuilt plane in a cell. Answers false when the cell has meanwhile come to show something else. */
export async function showReformat(
  { element, viewportId, plane, view, onReplace }: Reformat,
  { volumeId }: SeriesVolume,
): Promise<boolean> {
  onReplace()
  const viewport = enablePlaneViewport(element, viewportId, plane)
  const isGone = () => getEnabledViewport(viewportId) !== viewport
  await putVolumeInPlane(viewport, volumeId)
  if (isGone()) return false
  const shown = cellView(viewportId)!
  // What the user changes of the window until the volume has been drawn comes on top of this.
  shown.present(view)
  await untilVolumeDrawn(volumeId)
  if (isGone()) return false
  const middle = view.middle && pointOnPlanes(volumeId, view.middle)
  if (middle && isMoved(shown.presentation())) shown.present({ centre: centreAt(viewport as ToolkitViewport, middle) })
  // The toolkit opens the plane in its middle, which may lie between two slices. What is drawn there would be missing on both later.
  await shown.showSlice(middle ? nearestSlice(viewport, middle) : shownSlice(viewport))
  attachViewportTools(viewportId)
  return true
}
