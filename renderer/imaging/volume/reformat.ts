/** A series in a plane other than its own, in the same cell and with the same window. */
import { Enums } from '@cornerstonejs/core'
import { attachViewportTools } from '../tools/tool-groups.ts'
import { cellView } from '../stack/cell-view.ts'
import { enableOrthographicViewport } from '../stack/viewports.ts'
import type { SeriesVolume } from './series-volume.ts'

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
  /** The viewport is about to be made anew. */
  readonly onReplace: () => void
}

/** 0-based. */
export type ReformatSlice = { readonly index: number; readonly total: number }

export async function showReformat({ element, viewportId, plane, onReplace }: Reformat, { volumeId }: SeriesVolume): Promise<ReformatSlice> {
  const { range, inverted } = cellView(viewportId)?.presentation() ?? {}
  onReplace()
  const viewport = enableOrthographicViewport(element, viewportId, AXIS[plane])
  await viewport.setVolumes([{ volumeId }])
  cellView(viewportId)?.present({ range, inverted })
  attachViewportTools(viewportId)
  return { index: viewport.getSliceIndex(), total: viewport.getNumberOfSlices() }
}
