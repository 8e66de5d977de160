import { BaseTool, state, type Types } from '@cornerstonejs/tools'
import { isByFinger } from '../input/drawing-at.ts'
import { followHand } from '../annotations/follow-hand.ts'
import { showLoupe } from './loupe.ts'

/** Shows the loupe until the hand lets go. The toolkit's own tool works on acquired images alone, and beside the pointer if that moves at once. */
export class MagnifierTool extends BaseTool {
  static override toolName = 'Magnify'

  constructor(props = {}) {
    super(props, { supportedInteractionTypes: ['Mouse', 'Touch'] })
  }

  preMouseDownCallback = (press: Types.EventTypes.InteractionEventType): boolean => {
    const { element, currentPoints } = press.detail
    const { move, end } = showLoupe(element, currentPoints.canvas, isByFinger(press))
    state.isInteractingWithTool = true
    followHand(element, (drag) => move(drag.currentPoints.canvas), () => {
      state.isInteractingWithTool = false
      end()
    })
    return true
  }
}
