/** What the toolkit's drawing tools need to work by finger. */
import { getEnabledElements, triggerEvent } from '@cornerstonejs/core'
import { Enums, state, type Types } from '@cornerstonejs/tools'
import { dropHalfDrawn } from '../annotations/annotation-events.ts'

const { TOUCH_START, TOUCH_DRAG } = Enums.Events

/**
 * A drawing that waits for its next point gets it from a movement of the hand. A mouse moves before it presses, but a finger comes
 * down where the point is to be.
 */
function goToFinger({ detail }: Types.EventTypes.TouchStartEventType): void {
  if (state.isInteractingWithTool) triggerEvent(detail.element, TOUCH_DRAG, detail)
}

/** Two fingers zoom and pan. The first of them may have begun to draw. */
function hearFingers({ touches, target }: TouchEvent): void {
  if (touches.length < 2) return
  const view = getEnabledElements().find(({ viewport }) => viewport.element.contains(target as Node))
  if (view) dropHalfDrawn(view.viewport.id)
}

/** Listens for as long as the page lives. */
export function followTouches(): void {
  globalThis.window?.addEventListener(TOUCH_START, (event) => goToFinger(event as Types.EventTypes.TouchStartEventType), true)
  globalThis.window?.addEventListener('touchstart', hearFingers, { capture: true, passive: true })
}
