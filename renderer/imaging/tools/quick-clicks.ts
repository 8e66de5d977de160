/**
 * The toolkit holds a click back for 0.4 s, in case a second one follows. Whoever meanwhile turns the wheel or presses a
 * key would have his point on the next slice, or in the hands of the next tool.
 */
import { getEnabledElements } from '@cornerstonejs/core'
import { Enums } from '@cornerstonejs/tools'

/** Further than the two clicks of a double click may lie apart. */
const ASIDE_PX = 4

/** On an image, and not yet with its tools. */
let held: MouseEvent | undefined

/** Lets the tools have it now. */
export function passClickOn(): void {
  if (!held) return
  const { target, clientX, clientY } = held
  held = undefined
  // A pointer that moves ends the wait. Then it is back where it was.
  for (const aside of [ASIDE_PX, 0]) {
    target?.dispatchEvent(new MouseEvent('mousemove', { bubbles: true, clientX: clientX + aside, clientY }))
  }
}

/** For as long as the page lives. */
export function followClicks(): void {
  const hear = (types: readonly string[], act: (event: Event) => void) => {
    for (const type of types) globalThis.window?.addEventListener(type, act, true)
  }
  const isOnImage = (target: EventTarget | null) => getEnabledElements().some(({ viewport }) => viewport.element.contains(target as Node))
  hear(['mousedown'], (event) => (held = isOnImage(event.target) ? (event as MouseEvent) : undefined))
  hear([Enums.Events.MOUSE_DOWN, 'dblclick'], () => (held = undefined))
  hear(['wheel', 'keydown'], passClickOn)
}
