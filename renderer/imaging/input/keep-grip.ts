import { getEnabledElement, type Types as CoreTypes } from '@cornerstonejs/core'
import type { Types } from '@cornerstonejs/tools'
import { followHand } from '../annotations/follow-hand.ts'

/** Keeps the end of a drawing as far from the pointer as it was when the hand took it. In the toolkit it jumps there, and the length changes with it. */
export function keepGrip({ detail: { element, currentPoints } }: Types.EventTypes.InteractionEventType, end: CoreTypes.Point3): void {
  const { viewport } = getEnabledElement(element)!
  const [x, y] = viewport.worldToCanvas(end)
  const [right, down] = [x - currentPoints.canvas[0], y - currentPoints.canvas[1]]
  followHand(element, (drag) => {
    const canvas: CoreTypes.Point2 = [drag.currentPoints.canvas[0] + right, drag.currentPoints.canvas[1] + down]
    drag.currentPoints = { ...drag.currentPoints, canvas, world: viewport.canvasToWorld(canvas) }
  })
}
