import { StackScrollTool, type Types } from '@cornerstonejs/tools'
import { createWheelSteps } from './wheel-steps.ts'

type WheelEvent = Types.EventTypes.MouseWheelEventType

/** The toolkit's own takes one slice for each event, however far the wheel was turned. */
export class SliceScrollTool extends StackScrollTool {
  static override toolName = 'StackScroll'

  private readonly wheelSteps = createWheelSteps()

  override mouseWheelCallback(event: WheelEvent): void {
    const { detail } = event
    const direction = this.wheelSteps(detail.wheel.spinY, performance.now())
    if (direction !== 0) super.mouseWheelCallback({ ...event, detail: { ...detail, wheel: { ...detail.wheel, direction } } })
  }
}
