const MOUSE_EVENTS = ['mousedown', 'mouseup', 'click', 'dblclick'] as const

/** How soon and how near the second press of two comes. The browser counts presses itself, but tells only with the events of the mouse. */
export const SECOND_PRESS_MS = 500
const SECOND_PRESS_PX = 5

const isSecond = (press: PointerEvent, first: PointerEvent) =>
  press.timeStamp - first.timeStamp < SECOND_PRESS_MS &&
  Math.hypot(press.clientX - first.clientX, press.clientY - first.clientY) < SECOND_PRESS_PX

/**
 * Call when something opens on top of the page, and the answered function when it has closed. What lies below then gets neither the
 * rest of the press that closed it nor a second press, since many people press everything twice.
 */
export function keepPresses(): () => void {
  const ending = new AbortController()
  const options = { capture: true, signal: ending.signal }
  let isOpen = true
  let last: { readonly event: PointerEvent; readonly wasOpen: boolean; readonly isKept: boolean } | undefined

  addEventListener('pointerdown', (event) => {
    const isKept = !isOpen && last!.isKept && isSecond(event, last!.event)
    last = { event, wasOpen: isOpen, isKept: isOpen || isKept }
    if (isKept) event.stopImmediatePropagation()
  }, options)

  return () => {
    isOpen = false
    // It was closed by a key, or by itself.
    if (!last) return ending.abort()
    addEventListener('pointerup', (event) => last?.isKept && event.stopImmediatePropagation(), options)
    for (const type of MOUSE_EVENTS) {
      addEventListener(type, (event) => {
        // A click that a key or the program has caused is no press.
        if (event.detail === 0) return
        if (event.detail === 1 && !last?.wasOpen) return ending.abort()
        event.preventDefault()
        event.stopImmediatePropagation()
      }, options)
    }
  }
}
