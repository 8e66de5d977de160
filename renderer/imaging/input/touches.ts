/** What the toolkit's drawing tools need to work by finger. */
import { getEnabledElements, triggerEvent } from '@cornerstonejs/core'
import { Enums, state, type Types } from '@cornerstonejs/tools'
import { dropAnyHalfDrawn, dropHalfDrawn, giveUpChange } from '../annotations/annotation-events.ts'
import { isPressedOn } from '../annotations/presses.ts'

const { TOUCH_START, TOUCH_DRAG, TOUCH_END, TOUCH_TAP } = Enums.Events

/** What the toolkit has told of the first finger. */
let first: Types.EventTypes.TouchStartEventDetail | undefined

/** Whether something was being drawn before that finger came, such as an angle that waits for its second side. */
let isDrawnBefore = false

/** The touch that the tools know of, for as long as it lasts. */
let touch: TouchEvent | undefined

/** Whether the user has last drawn with the mouse or a pen, beside which his palm may lie. */
let isByPen = false

/** Whether a finger, or a palm, has come down while a drawing by mouse or pen waits for its next point. */
let isAsked = false

/**
 * A drawing that waits for its next point gets it from a movement of the hand. A mouse moves before it presses, but a finger comes
 * down where the point is to be.
 */
function goToFinger({ detail }: Types.EventTypes.TouchStartEventType): void {
  first = detail
  if (state.isInteractingWithTool) triggerEvent(detail.element, TOUCH_DRAG, detail)
}

const viewAt = (target: EventTarget | null) => getEnabledElements().find(({ viewport }) => viewport.element.contains(target as Node))

function hearFingers(event: TouchEvent): void {
  const { touches, target } = event
  const view = viewAt(target)
  if (!view) return
  const isOne = touches.length < 2
  const isPenDown = isPressedOn(view.viewport.element)
  isAsked = !isPenDown && isOne && isByPen && state.isInteractingWithTool
  if (isPenDown || isAsked) return event.stopPropagation()
  touch = event
  isByPen = false
  if (isOne) {
    isDrawnBefore = state.isInteractingWithTool
    return
  }
  // Two fingers zoom and pan. The first of them may have begun to draw, or have taken hold of an older drawing.
  dropHalfDrawn(view.viewport.id)
  if (state.isInteractingWithTool && first) giveUpChange(() => triggerEvent(view.viewport.element, TOUCH_END, first))
}

/**
 * Call when a touch turns out to be a palm, or a swipe from the edge of the screen. The toolkit only hears of fingers that are lifted, and its
 * tools would go on with the next one.
 */
function takeBackTouch(): void {
  isAsked = false
  if (!touch) return
  const { changedTouches } = touch
  touch = undefined
  if (!isDrawnBefore) dropAnyHalfDrawn()
  giveUpChange(() => document.dispatchEvent(new TouchEvent('touchend', { changedTouches: Array.from(changedTouches) })))
}

/** Only a finger is lifted. It taps where the drawing gets its next point. */
function hearLifted({ target, touches, changedTouches }: TouchEvent): void {
  if (touches.length > 0) return
  if (isAsked) {
    isByPen = false
    const all = Array.from(changedTouches)
    target?.dispatchEvent(new TouchEvent('touchstart', { bubbles: true, touches: all, changedTouches: all }))
  }
  touch = undefined
}

/** The palm often comes down before the pen, and the system takes it back later. */
function hearPen({ pointerType }: PointerEvent): void {
  if (pointerType === 'touch') return
  takeBackTouch()
  isByPen = true
}

/** Keeps the made-up end of a touch that was taken back from the tools. */
function keepFromTools(event: Event): void {
  if (!(event as Types.EventTypes.TouchEndEventType).detail.event.isTrusted) event.stopPropagation()
}

/** Listens for as long as the page lives. */
export function followTouches(): void {
  globalThis.window?.addEventListener(TOUCH_START, (event) => goToFinger(event as Types.EventTypes.TouchStartEventType), true)
  globalThis.window?.addEventListener('touchstart', hearFingers, { capture: true, passive: true })
  globalThis.window?.addEventListener('touchend', (event) => event.isTrusted && hearLifted(event), true)
  globalThis.window?.addEventListener('touchcancel', takeBackTouch, true)
  globalThis.window?.addEventListener('pointerdown', hearPen, true)
  // What was drawn before the palm came goes on.
  globalThis.window?.addEventListener(TOUCH_END, (event) => isDrawnBefore && keepFromTools(event), true)
  // The toolkit tells of a tap a moment later, which would end the line that a pen has begun since.
  globalThis.window?.addEventListener(TOUCH_TAP, keepFromTools, true)
}
