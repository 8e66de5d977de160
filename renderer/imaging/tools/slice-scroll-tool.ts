import { StackScrollTool, type Types } from '@cornerstonejs/tools'
import { createWheelSteps } from './wheel-steps.ts'

type WheelEvent = Types.EventTypes.MouseWheelEventType

/** Scrolls as far as the wheel was turned. The toolkit's own tool moves one slice for each event. */
export class SliceScrollTool extends StackScrollTool {
  static override toolName = 'StackScroll'

  private readonly wheelSteps = createWheelSteps()

  override mouseWheelCallback(event: WheelEvent): void {
    const { detail } = event
    const direction = this.wheelSteps(detail.wheel.spinY, performance.now())
    if (direction !== 0) super.mouseWheelCallback({ ...event, detail: { ...detail, wheel: { ...detail.wheel, direction } } })
  }
}
