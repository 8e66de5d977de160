import type { PointerEvent } from 'react'

/** Follows the pointer from a press until the button is released, also outside of the element. */
export function followDrag(press: PointerEvent<HTMLElement | SVGElement>, move: (event: globalThis.PointerEvent) => void, end?: () => void): void {
  const { currentTarget: element, pointerId } = press
  const released = new AbortController()
  const { signal } = released
  press.preventDefault()
  press.stopPropagation()
  // The default action is prevented, and with it the browser's habit of taking the keyboard away from a text field.
  if (document.activeElement instanceof HTMLInputElement) document.activeElement.blur()
  element.setPointerCapture(pointerId)
  const ifSame = (act: (event: globalThis.PointerEvent) => void) => (event: Event) => {
    if ((event as globalThis.PointerEvent).pointerId === pointerId) act(event as globalThis.PointerEvent)
  }
  element.addEventListener('pointermove', ifSame(move), { signal })
  // The browser sends this event after a release, after a cancelled press and when the element is removed.
  element.addEventListener('lostpointercapture', ifSame(() => {
    released.abort()
    end?.()
  }), { signal })
}
