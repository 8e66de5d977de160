/**
 * Hands clicks to the tools at once when it matters. The toolkit holds each click back for 0.4 s, in case a second one
 * follows. If the user turns the wheel or presses a key meanwhile, the point would land on the next slice, or go to the
 * next tool. And a drawing would be selected only after a colour was chosen for it.
 */
import { getEnabledElements } from '@cornerstonejs/core'
import { annotation, Enums, state } from '@cornerstonejs/tools'

/** The two clicks of a double click never lie this far apart. */
const ASIDE_PX = 4

/** The click on an image that the toolkit holds back. */
let held: MouseEvent | undefined
/** The mouse buttons that are down. What lasts as long as a press, such as the magnifying glass, ends when it hears of none. */
let buttons = 0

/** Makes the toolkit hand the held click to its tools now. */
export function passClickOn(): void {
  if (!held) return
  const { target, clientX, clientY } = held
  held = undefined
  // The toolkit stops waiting when the pointer moves. So the pointer seems to move aside, and then back.
  for (const aside of [ASIDE_PX, 0]) {
    target?.dispatchEvent(new MouseEvent('mousemove', { bubbles: true, buttons, clientX: clientX + aside, clientY }))
  }
}

/** Whether the pointer is on a drawing, which a click then selects. */
const isOnDrawing = () => !state.isInteractingWithTool && annotation.state.getAllAnnotations().some(({ highlighted }) => highlighted)

/** Listens for as long as the page lives. */
export function followClicks(): void {
  const hear = (types: readonly string[], act: (event: Event) => void) => {
    for (const type of types) globalThis.window?.addEventListener(type, act, true)
  }
  const isOnImage = (target: EventTarget | null) => getEnabledElements().some(({ viewport }) => viewport.element.contains(target as Node))
  hear(['mousedown'], (event) => {
    if (isOnImage(event.target)) held = event as MouseEvent
    else passClickOn()
  })
  hear(['mousedown', 'mouseup'], (event) => (buttons = (event as MouseEvent).buttons))
  hear([Enums.Events.MOUSE_DOWN, 'dblclick'], () => (held = undefined))
  hear(['wheel', 'keydown'], passClickOn)
  // The toolkit listens further inside and must have heard of the release before. It takes no click for the second one of a
  // double click that has been handed on.
  globalThis.window?.addEventListener('mouseup', ({ detail }) => detail < 2 && isOnDrawing() && passClickOn())
}
