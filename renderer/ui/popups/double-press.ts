const MOUSE_EVENTS = ['mousedown', 'mouseup', 'click', 'dblclick'] as const

/**
 * Many people press everything twice. Call when something has closed under the pointer: if the press that closed it is the first of
 * two, the second does not reach what lies below.
 */
export function swallowSecondPress(): void {
  const ending = new AbortController()
  const { signal } = ending
  let isNewPress = false
  addEventListener('pointerdown', () => void (isNewPress = true), { capture: true, signal })
  for (const type of MOUSE_EVENTS) {
    addEventListener(type, (event) => {
      // The browser counts presses that follow each other quickly at one place.
      if (event.detail < 2) return void (isNewPress && ending.abort())
      event.preventDefault()
      event.stopImmediatePropagation()
    }, { capture: true, signal })
  }
}
