import { getEnabledElement, type Types as CoreTypes } from '@cornerstonejs/core'
import { Enums, type Types } from '@cornerstonejs/tools'

type Drag = Types.EventTypes.InteractionEventType

const { MOUSE_DRAG, MOUSE_UP, MOUSE_CLICK, TOUCH_DRAG, TOUCH_END } = Enums.Events

/** Keeps the end of a drawing as far from the pointer as it was when the hand took it. In the toolkit it jumps there, and the length changes with it. */
export function keepGrip({ detail: { element, currentPoints } }: Drag, end: CoreTypes.Point3): void {
  const { viewport } = getEnabledElement(element)!
  const [x, y] = viewport.worldToCanvas(end)
  const [right, down] = [x - currentPoints.canvas[0], y - currentPoints.canvas[1]]
  const released = new AbortController()
  const follow = (event: Event) => {
    const { detail } = event as Drag
    const canvas: CoreTypes.Point2 = [detail.currentPoints.canvas[0] + right, detail.currentPoints.canvas[1] + down]
    detail.currentPoints = { ...detail.currentPoints, canvas, world: viewport.canvasToWorld(canvas) }
  }
  for (const type of [MOUSE_DRAG, TOUCH_DRAG]) element.addEventListener(type, follow, { capture: true, signal: released.signal })
  for (const type of [MOUSE_UP, MOUSE_CLICK, TOUCH_END]) element.addEventListener(type, () => released.abort(), { capture: true, signal: released.signal })
}
