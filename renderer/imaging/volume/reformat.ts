/** A series in a plane other than its own, in the same cell and with the same window. */
import { BaseVolumeViewport, Enums, utilities } from '@cornerstonejs/core'
import { loadMprVolume, type MprVolumeRequest } from './series-volume.ts'
import { attachViewportTools } from '../tools/tool-groups.ts'
import { enableOrthographicViewport, getEnabledViewport, getStackViewport } from '../stack/viewports.ts'

export type Plane = 'axial' | 'sagittal' | 'coronal'

const AXIS: Record<Plane, Enums.OrientationAxis> = {
  axial: Enums.OrientationAxis.AXIAL,
  sagittal: Enums.OrientationAxis.SAGITTAL,
  coronal: Enums.OrientationAxis.CORONAL,
}

type Reformat = {
  readonly element: HTMLDivElement
  readonly viewportId: string
  readonly plane: Plane
  /** The volume is there, and the viewport is about to be made anew. */
  readonly onReplace: () => void
}

/** 0-based. */
export type ReformatSlice = { readonly index: number; readonly total: number }

/** The stack stays on screen until the volume is whole. An abort in the meantime leaves the cell untouched. */
export async function showReformat(
  { element, viewportId, plane, onReplace }: Reformat,
  request: MprVolumeRequest,
): Promise<ReformatSlice | undefined> {
  const { volumeId } = await loadMprVolume(request)
  if (request.signal?.aborted) return undefined
  const shown = getStackViewport(viewportId) ?? volumeViewport(viewportId)
  const { voiRange, invert } = shown?.getProperties() ?? {}
  onReplace()
  const viewport = enableOrthographicViewport(element, viewportId, AXIS[plane])
  await viewport.setVolumes([{ volumeId }])
  viewport.setProperties({ voiRange, invert })
  viewport.render()
  attachViewportTools(viewportId)
  return { index: viewport.getSliceIndex(), total: viewport.getNumberOfSlices() }
}

/** 0-based. Answers false where no reformatted plane is shown. */
export function showReformatSlice(viewportId: string, index: number): boolean {
  const viewport = volumeViewport(viewportId)
  if (!viewport) return false
  void utilities.jumpToSlice(viewport.element, { imageIndex: index })
  return true
}

function volumeViewport(viewportId: string): BaseVolumeViewport | undefined {
  const viewport = getEnabledViewport(viewportId)
  return viewport instanceof BaseVolumeViewport ? viewport : undefined
}
