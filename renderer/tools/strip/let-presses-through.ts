/** Where the pointer is. The browser tells only with its events. */
let pointer: PointerEvent | undefined
globalThis.window?.addEventListener('pointermove', (event) => (pointer = event), { capture: true, passive: true })

function isOver(panel: Element, { clientX: x, clientY: y }: PointerEvent): boolean {
  const { left, right, top, bottom } = panel.getBoundingClientRect()
  return x >= left && x <= right && y >= top && y <= bottom
}

/** So far the hand moves in px when it means another button. */
const MOVED_PX = 10

/**
 * Call when a key has opened this panel. If that has come under the pointer, presses go through to the image until the pointer has left
 * it: whoever chooses a tool with a key goes on where the pointer is. Of a pointer that was on the panel before, any movement will do.
 */
export function letPressesThrough(panel: HTMLElement, wasOnIt: boolean): void {
  const from = pointer
  if (!from || !isOver(panel, from)) return
  panel.style.pointerEvents = 'none'
  const left = new AbortController()
  window.addEventListener('pointermove', (event) => {
    const hasMoved = wasOnIt && Math.hypot(event.clientX - from.clientX, event.clientY - from.clientY) > MOVED_PX
    if (isOver(panel, event) && !hasMoved) return
    panel.style.pointerEvents = ''
    left.abort()
  }, { capture: true, signal: left.signal })
}
