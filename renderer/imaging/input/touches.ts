/** What the toolkit's drawing tools need to work by finger, also beside a pen, a palm, or a thumb that holds the tablet. */
import { getEnabledElements, triggerEvent } from '@cornerstonejs/core'
import { Enums, state, ToolGroupManager, ZoomTool, type Types } from '@cornerstonejs/tools'
import { dropAnyHalfDrawn, giveUpChange, lacksLineOn } from '../annotations/annotation-events.ts'

const { TOUCH_START, TOUCH_DRAG, TOUCH_END, TOUCH_TAP } = Enums.Events

/** A finger that rests trembles. The browser hides that as long as there is no other finger. */
const STILL_PX = 15

/** The touch of an image that lasts. If a drawing waits for its next point, `kept` is what the tools have not heard of the touch yet. */
let touch: {
  readonly image: Element
  readonly event: TouchEvent
  readonly fingers: Set<number>
  hasMoved: boolean
  kept: TouchEvent[] | undefined
} | undefined

/** Whether a pen or the mouse is pressed. */
let isPenDown = false

/** Whether the user has last drawn with a pen or the mouse. His palm may slide over the screen before he goes on. */
let isByPen = false

/** Whether the finger that came down last does nothing: it is a palm beside the pen, or on another image than the finger before. */
let isAside = false

const viewAt = (target: EventTarget | null) => getEnabledElements().find(({ viewport }) => viewport.element.contains(target as Node))?.viewport

/** Whether a finger is on the image, or on something that lies over it. */
function isOn(image: Element, { target, clientX, clientY }: Touch | PointerEvent): boolean {
  const own = viewAt(target)?.element
  const { left, right, top, bottom } = image.getBoundingClientRect()
  return own ? own === image : clientX >= left && clientX <= right && clientY >= top && clientY <= bottom
}

/** Whether a finger comes down beside the image that another one is on, or beside one where an angle by pen waits for its next line. */
function isElsewhere(event: PointerEvent): boolean {
  if (touch) return !isOn(touch.image, event)
  const image = viewAt(event.target)
  return isPenDown || (isByPen && image !== undefined && getEnabledElements().some(({ viewport }) => viewport !== image && lacksLineOn(viewport.id)))
}

/**
 * Ends a touch as if it had never been: it turns out to be a palm, a swipe from the edge of the screen, or the first of two fingers, which
 * zoom. The toolkit only hears of fingers that are lifted, and its tools would go on with the next one.
 */
function takeBackTouch(): void {
  if (!touch) return
  const changedTouches = Array.from(touch.event.changedTouches)
  if (!touch.kept) dropAnyHalfDrawn()
  touch = undefined
  giveUpChange(() => document.body.dispatchEvent(new TouchEvent('touchend', { bubbles: true, changedTouches })))
}

/** Heard before the touch itself. With some systems a pen touches, too. */
function hearPointer(event: PointerEvent): void {
  const isFinger = event.pointerType === 'touch'
  if (event.type === 'pointerdown') {
    if (!isFinger || !state.isInteractingWithTool) isByPen = !isFinger
    // What lay there before the pen was a palm. A finger that only rests there gives way to the next one. Before a first finger there is
    // nothing, unless the page has not heard that it was lifted.
    const givesWay = event.isPrimary || (!touch?.hasMoved && viewAt(event.target) !== undefined)
    if (givesWay && !(isFinger && isPenDown)) takeBackTouch()
    isAside = isFinger && isElsewhere(event)
    // Otherwise another cell would become active, which ends the drawing.
    if (isAside) event.stopPropagation()
  }
  if (!isFinger) isPenDown = event.buttons > 0
}

function hearFingers(event: TouchEvent): void {
  const { type, target, changedTouches } = event
  // What the program itself tells of fingers is for the tools.
  if (!event.isTrusted) return
  // Each finger that has moved is named in the events of all others, too.
  const finger = Array.from(changedTouches).find((changed) => changed.target === target)
  const isOfTouch = touch && finger && touch.fingers.has(finger.identifier)
  if (type === 'touchstart' ? isAside : isOfTouch === false) return event.stopPropagation()
  const image = type === 'touchstart' ? viewAt(target)?.element : touch?.image
  // Of two fingers that zoom, the second one may come down on what lies over the image. Then the first one sets no point either.
  if (type === 'touchstart' && !image && touch && !touch.hasMoved && finger) {
    touch.fingers.add(finger.identifier)
    if (touch.kept) touch.kept = []
    else dropAnyHalfDrawn()
  }
  if (!image) return
  if (type === 'touchstart') takeBackTouch()
  // The toolkit counts all fingers on the screen.
  const fingers = Array.from(event.touches).filter((each) => touch?.fingers.has(each.identifier) ?? isOn(image, each))
  Object.defineProperty(event, 'touches', { value: fingers })
  if (type === 'touchstart') {
    const kept = state.isInteractingWithTool ? [] : undefined
    touch = { image, event, fingers: new Set(fingers.map(({ identifier }) => identifier)), hasMoved: false, kept }
  }
  if (type === 'touchmove' && touch && !touch.hasMoved) {
    const [from, to] = [touch.event.touches[0]!, event.touches[0]!]
    touch.hasMoved = isPenDown || event.touches.length > 1 || Math.hypot(to.clientX - from.clientX, to.clientY - from.clientY) > STILL_PX
    if (!touch.hasMoved) return event.stopPropagation()
  }
  if (type === 'touchcancel') takeBackTouch()
  // The next point comes once the finger moves, or only once it is lifted if it may be a palm. Two fingers zoom.
  if (touch?.kept && touch.event.touches.length < 2) {
    if (type === 'touchstart' || (type === 'touchmove' && isByPen && !isPenDown)) {
      touch.kept.push(event)
      return event.stopPropagation()
    }
    // Sent again, these count as told by the program, and reach the tools.
    for (const earlier of touch.kept) target!.dispatchEvent(earlier)
    touch.kept = undefined
  }
  if (type === 'touchend') touch = undefined
}

/**
 * A drawing that waits for its next point gets it from a movement of the hand. A mouse moves before it presses, but a finger comes
 * down where the point is to be. Two fingers take hold of nothing that lies between them.
 */
function goToFinger(event: Types.EventTypes.TouchStartEventType): void {
  const { detail } = event
  if (detail.startPointsList.length > 1) event.stopPropagation()
  else if (state.isInteractingWithTool) triggerEvent(detail.element, TOUCH_DRAG, detail)
}

/** Two fingers zoom also while a drawing waits. In the toolkit they would end it. */
function zoomBeside(event: Types.EventTypes.TouchDragEventType): void {
  const { viewportId, startPointsList } = event.detail
  if (!state.isInteractingWithTool || startPointsList.length < 2) return
  event.stopPropagation()
  const zoom = ToolGroupManager.getToolGroupForViewport(viewportId)?.getToolInstance(ZoomTool.toolName) as ZoomTool | undefined
  if (event.type === String(TOUCH_DRAG)) zoom?.touchDragCallback(event)
}

/** Listens for as long as the page lives. */
export function followTouches(): void {
  const hear = <Heard extends Event>(types: readonly string[], act: (event: Heard) => void) => {
    for (const type of types) globalThis.window?.addEventListener(type, act as (event: Event) => void, { capture: true, passive: true })
  }
  hear(['pointerdown', 'pointermove', 'pointerup', 'pointercancel'], hearPointer)
  // The page does not hear of a release over another window, or of what was dragged, such as a series.
  hear(['blur', 'dragstart'], () => (isPenDown = false))
  hear(['touchstart', 'touchmove', 'touchend', 'touchcancel'], hearFingers)
  hear([TOUCH_START], goToFinger)
  hear([TOUCH_DRAG, TOUCH_END], zoomBeside)
  // The toolkit tells of a tap a moment later, which would end the line that has been begun since.
  hear([TOUCH_TAP], (event) => state.isInteractingWithTool && event.stopPropagation())
}
