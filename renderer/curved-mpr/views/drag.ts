import type { PointerEvent } from 'react'

/** Follows the pointer from a press until the button is let go, wherever it goes. */
export function followDrag(press: PointerEvent<HTMLElement | SVGElement>, move: (event: globalThis.PointerEvent) => void, end?: () => void): void {
  const { currentTarget: element, pointerId } = press
  const released = new AbortController()
  const { signal } = released
  press.preventDefault()
  press.stopPropagation()
  // Such a press leaves the keyboard in a field that was typed into.
  if (document.activeElement instanceof HTMLInputElement) document.activeElement.blur()
  element.setPointerCapture(pointerId)
  const ifSame = (act: (event: globalThis.PointerEvent) => void) => (event: Event) => {
    if ((event as globalThis.PointerEvent).pointerId === pointerId) act(event as globalThis.PointerEvent)
  }
  element.addEventListener('pointermove', ifSame(move), { signal })
  // It also comes after the release, after a cancelled press and when the element goes.
  element.addEventListener('lostpointercapture', ifSame(() => {
    released.abort()
    end?.()
  }), { signal })
}
