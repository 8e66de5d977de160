/** Where the pointer is. The browser tells only with its events. */
let pointer: PointerEvent | undefined
globalThis.window?.addEventListener('pointermove', (event) => (pointer = event), { capture: true, passive: true })

function isOver(panel: Element, { clientX: x, clientY: y }: PointerEvent): boolean {
  const { left, right, top, bottom } = panel.getBoundingClientRect()
  return x >= left && x <= right && y >= top && y <= bottom
}

/**
 * Call when a key has opened this panel. If that has come under the pointer, presses go through to the image until the pointer has left
 * it: whoever chooses a tool with a key goes on where the pointer is.
 */
export function letPressesThrough(panel: HTMLElement): void {
  if (!pointer || !isOver(panel, pointer)) return
  panel.style.pointerEvents = 'none'
  const left = new AbortController()
  window.addEventListener('pointermove', (event) => {
    if (isOver(panel, event)) return
    panel.style.pointerEvents = ''
    left.abort()
  }, { capture: true, signal: left.signal })
}
