import { BaseVolumeViewport, cache, getEnabledElement, utilities } from '@cornerstonejs/core'
import { BaseTool, type Types } from '@cornerstonejs/tools'
import { valueUnitOf } from '../headers/value-unit.ts'
import type { VoiRange } from '../headers/voi.ts'
import { imageLike } from '../measure/target.ts'
import type { ToolkitViewport } from '../stack/camera.ts'
import { getEnabledViewport } from '../stack/viewports.ts'
import { draggedWindow, windowStep } from './window-drag.ts'

function stepOf(viewport: ToolkitViewport, shown: VoiRange): number {
  const volumeId = viewport instanceof BaseVolumeViewport ? viewport.getVolumeId() : undefined
  const imageIds = volumeId === undefined ? viewport.getImageIds() : (cache.getVolume(volumeId)?.imageIds ?? [])
  const values = { lower: Infinity, upper: -Infinity }
  for (const imageId of imageIds) {
    const image = cache.getImage(imageId)
    if (!image) continue
    values.lower = Math.min(values.lower, image.minPixelValue)
    values.upper = Math.max(values.upper, image.maxPixelValue)
  }
  const like = volumeId === undefined ? imageIds.find((imageId) => cache.getImage(imageId)) : imageLike(volumeId)
  return windowStep(values, shown, valueUnitOf(like ?? '') === 'HU')
}

/** How far the window of a viewport moves for each px that one drags. */
export function windowStepIn(viewportId: string): number | undefined {
  const viewport = getEnabledViewport(viewportId) as ToolkitViewport | undefined
  const shown = viewport?.getProperties()?.voiRange
  return viewport && shown && stepOf(viewport, shown)
}

type Drag = Types.EventTypes.InteractionEventType

/**
 * Widens the window with each px to the right, and darkens the image with each px down. The toolkit's own tool takes its step from the
 * slice on screen, hardly moves the window of a PET, and brightens images whose lowest value is white.
 */
export class WindowDragTool extends BaseTool {
  static override toolName = 'WindowLevel'

  /** The window at the press. What is dragged is reckoned from there, so that the way back leads to it. */
  private start: { readonly range: VoiRange; readonly step: number } | undefined

  constructor(props: Types.PublicToolProps = {}, defaults: Types.ToolProps = { supportedInteractionTypes: ['Mouse', 'Touch'] }) {
    super(props, defaults)
  }

  mouseDragCallback({ detail: { element, startPoints, lastPoints, currentPoints } }: Drag): void {
    const viewport = getEnabledElement(element)?.viewport as ToolkitViewport | undefined
    const { voiRange, invert } = viewport?.getProperties() ?? {}
    if (!viewport || !voiRange) return
    const [x, y] = startPoints.canvas
    // Only the first movement comes from where the press was, or one that has led back there.
    if (!this.start || (lastPoints.canvas[0] === x && lastPoints.canvas[1] === y)) this.start = { range: voiRange, step: stepOf(viewport, voiRange) }
    const [across, down] = [currentPoints.canvas[0] - x, currentPoints.canvas[1] - y]
    viewport.setProperties({ voiRange: draggedWindow(this.start.range, [across, invert ? -down : down], this.start.step) })
    const others = viewport instanceof BaseVolumeViewport ? utilities.getViewportsWithVolumeId(viewport.getVolumeId()) : []
    for (const each of new Set([viewport, ...others])) each.render()
  }

  touchDragCallback(drag: Drag): void {
    this.mouseDragCallback(drag)
  }
}
