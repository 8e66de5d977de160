import { getEnabledElement } from '@cornerstonejs/core'
import { StackScrollTool, type Types } from '@cornerstonejs/tools'
import { isCountedBackward } from '../measure/plane-slices.ts'
import { createWheelSteps } from '../input/wheel-steps.ts'

type WheelEvent = Types.EventTypes.MouseWheelEventType
type DragEvent = Types.EventTypes.InteractionEventType

/**
 * Scrolls as far as the wheel was turned, and as far as the hand was dragged, however quickly. The toolkit's own tool moves one slice for
 * each turn of the wheel, and up to twice as far in a quick drag.
 */
export class SliceScrollTool extends StackScrollTool {
  static override toolName = 'StackScroll'

  private readonly wheelSteps = createWheelSteps()

  private chooseWay({ detail: { element } }: WheelEvent | DragEvent): void {
    const viewport = getEnabledElement(element)?.viewport
    this.configuration.invert = viewport !== undefined && isCountedBackward(viewport)
  }

  override _dragCallback(event: DragEvent): void {
    this.chooseWay(event)
    const { detail } = event
    const viewport = getEnabledElement(detail.element)?.viewport
    if (!viewport) return
    const slicePx = this._getPixelPerImage(viewport)
    const slicesTo = ({ canvas }: Types.IPoints) => Math.round((canvas[1] - detail.startPoints.canvas[1]) / slicePx)
    const slices = slicesTo(detail.currentPoints) - slicesTo(detail.lastPoints)
    // The toolkit would add what it thinks is left of the last movement.
    this.deltaY = 0
    super._dragCallback({ ...event, detail: { ...detail, deltaPoints: { ...detail.deltaPoints, canvas: [0, slices * slicePx] } } } as DragEvent)
  }

  override mouseWheelCallback(event: WheelEvent): void {
    this.chooseWay(event)
    const { detail } = event
    const direction = this.wheelSteps(detail.wheel.spinY, performance.now())
    if (direction !== 0) super.mouseWheelCallback({ ...event, detail: { ...detail, wheel: { ...detail.wheel, direction } } })
  }
}
