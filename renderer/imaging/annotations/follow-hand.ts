import { Enums, type Types } from '@cornerstonejs/tools'

type Drag = Types.EventTypes.InteractionEventType

const { MOUSE_DRAG, MOUSE_UP, MOUSE_CLICK, TOUCH_DRAG, TOUCH_END } = Enums.Events

/** Tells of each movement of a hand that has pressed on the image, before the tools hear of it, and then that it has let go. */
export function followHand(element: HTMLElement, move: (drag: Drag['detail']) => void, end?: () => void): void {
  const released = new AbortController()
  const { signal } = released
  const release = () => {
    released.abort()
    end?.()
  }
  for (const type of [MOUSE_DRAG, TOUCH_DRAG]) element.addEventListener(type, (event) => move((event as Drag).detail), { capture: true, signal })
  for (const type of [MOUSE_UP, MOUSE_CLICK, TOUCH_END]) element.addEventListener(type, release, { signal })
}
