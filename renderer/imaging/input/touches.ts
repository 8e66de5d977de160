/** What the toolkit's drawing tools need to work by finger. */
import { getEnabledElements, triggerEvent } from '@cornerstonejs/core'
import { Enums, state, type Types } from '@cornerstonejs/tools'
import { dropHalfDrawn, giveUpChange } from '../annotations/annotation-events.ts'

const { TOUCH_START, TOUCH_DRAG, TOUCH_END } = Enums.Events

/** What the toolkit has told of the first finger. */
let first: Types.EventTypes.TouchStartEventDetail | undefined

/**
 * A drawing that waits for its next point gets it from a movement of the hand. A mouse moves before it presses, but a finger comes
 * down where the point is to be.
 */
function goToFinger({ detail }: Types.EventTypes.TouchStartEventType): void {
  first = detail
  if (state.isInteractingWithTool) triggerEvent(detail.element, TOUCH_DRAG, detail)
}

/** Two fingers zoom and pan. The first of them may have begun to draw, or have taken hold of an older drawing. */
function hearFingers({ touches, target }: TouchEvent): void {
  if (touches.length < 2) return
  const view = getEnabledElements().find(({ viewport }) => viewport.element.contains(target as Node))
  if (!view) return
  dropHalfDrawn(view.viewport.id)
  if (state.isInteractingWithTool && first) giveUpChange(() => triggerEvent(view.viewport.element, TOUCH_END, first))
}

/** Listens for as long as the page lives. */
export function followTouches(): void {
  globalThis.window?.addEventListener(TOUCH_START, (event) => goToFinger(event as Types.EventTypes.TouchStartEventType), true)
  globalThis.window?.addEventListener('touchstart', hearFingers, { capture: true, passive: true })
}
