import { getEnabledElement } from '@cornerstonejs/core'
import { cursors, WindowLevelRegionTool } from '@cornerstonejs/tools'
import { rangeFromWindow } from '../headers/voi.ts'
import { rectangleOutline } from '../measure/outline.ts'
import { regionStatistics, type RegionStatistics } from '../measure/region-statistics.ts'
import { endsOfChannels, regionWithin } from '../measure/region-values.ts'
import { cellView } from '../stack/cell-view.ts'
import { voxelsBeneath, type Annotation } from '../annotations/annotations.ts'

/** In a narrower window one would see nothing but the noise of a CT. */
const LEAST_HU = 10

/**
 * Sets the window so that it spans the values in a rectangle, from the lowest to the highest. The toolkit's own tool
 * mistakes positions on screen for pixels of the image: it reads others than those in the rectangle, and none on a turned
 * or oblique plane.
 */
export class WindowRegionTool extends WindowLevelRegionTool {
  static override toolName = 'WindowLevelRegion'

  /** The toolkit's own tool cannot be cancelled: it would set the window when the button is released. */
  override cancel = (element?: HTMLDivElement) => {
    if (!element || !this.isDrawing) return
    this._deactivateDraw(element)
    cursors.elementCursor.resetElementCursor(element)
    this.editData = null
    this.isDrawing = false
  }

  override applyWindowLevelRegion = (annotation: Annotation, element: HTMLDivElement) => {
    const region = regionWithin(rectangleOutline(annotation.data), voxelsBeneath(annotation))
    if (!region) return
    const [{ min, modalityUnit }, { max }] = endsOfChannels(region).map(regionStatistics) as [RegionStatistics, RegionStatistics]
    const width = Math.max(max - min, modalityUnit === 'HU' ? LEAST_HU : 0)
    // The rectangle lies beside the image, or all of its values are equal.
    if (!(max >= min) || width === 0) return
    cellView(getEnabledElement(element)?.viewport.id ?? '')?.present({ range: rangeFromWindow({ wl: (min + max) / 2, ww: width }) })
  }
}
