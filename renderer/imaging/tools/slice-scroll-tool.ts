import { getEnabledElement } from '@cornerstonejs/core'
import { StackScrollTool, type Types } from '@cornerstonejs/tools'
import { isCountedBackward } from '../measure/plane-slices.ts'
import { createWheelSteps } from '../input/wheel-steps.ts'

type WheelEvent = Types.EventTypes.MouseWheelEventType
type DragEvent = Types.EventTypes.InteractionEventType

/** Scrolls as far as the wheel was turned. The toolkit's own tool moves one slice for each event. */
export class SliceScrollTool extends StackScrollTool {
  static override toolName = 'StackScroll'

  private readonly wheelSteps = createWheelSteps()

  private chooseWay({ detail: { element } }: WheelEvent | DragEvent): void {
    const viewport = getEnabledElement(element)?.viewport
    this.configuration.invert = viewport !== undefined && isCountedBackward(viewport)
  }

  override mouseDragCallback(event: DragEvent): void {
    this.chooseWay(event)
    super.mouseDragCallback(event)
  }

  override mouseWheelCallback(event: WheelEvent): void {
    this.chooseWay(event)
    const { detail } = event
    const direction = this.wheelSteps(detail.wheel.spinY, performance.now())
    if (direction !== 0) super.mouseWheelCallback({ ...event, detail: { ...detail, wheel: { ...detail.wheel, direction } } })
  }
}
