/**
 * Hears of the mouse before the toolkit does, and puts right how the toolkit takes it.
 *
 * The toolkit holds each click back for 0.4 s, in case a second one follows. If the user turns the wheel or presses a key
 * meanwhile, the point would land on the next slice, or go to the next tool. And a drawing would be selected only after a
 * colour was chosen for it.
 *
 * It also takes the release of any button for that of the button that draws, and hears of none outside of the window. And a press that soon
 * follows a click is half a double click to it, also if the hand then drags.
 */
import { getEnabledElements } from '@cornerstonejs/core'
import { annotation, Enums, state } from '@cornerstonejs/tools'

/** The two clicks of a double click never lie this far apart. */
const ASIDE_PX = 4
/** A hand that only trembles in a double click stays within this distance. */
const DRAG_PX = 6

/** The click on an image that the toolkit holds back. */
let held: MouseEvent | undefined
/** The mouse buttons that are down. What lasts as long as a press, such as the magnifying glass, ends when it hears of none. */
let buttons = 0
/** The press on an image that lasts, where the pointer is by now, and whether the toolkit takes it for half a double click. */
let press: { readonly event: MouseEvent; readonly on: EventTarget | null; pointer: MouseEvent; isOverlooked?: boolean } | undefined

/** Whether the hand is doing something, such as moving a drawing. */
export const isHandBusy = (): boolean => buttons > 0 || state.isInteractingWithTool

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

/** Whether the hand holds a mouse button that it has pressed on this element. */
export const isPressedOn = (element: Element): boolean => press !== undefined && element.contains(press.on as Node)

/** Makes the toolkit believe that the mouse button was released. What the hand still does until then belongs to nothing. */
export function releaseButton(): void {
  passClickOn()
  if (!press) return
  const { event: { button }, pointer: { clientX, clientY } } = press
  press = undefined
  document.dispatchEvent(new MouseEvent('mouseup', { button, clientX, clientY }))
}

/** Whether the pointer is on a drawing, which a click then selects. */
const isOnDrawing = () => !state.isInteractingWithTool && annotation.state.getAllAnnotations().some(({ highlighted }) => highlighted)

const isOnImage = (target: EventTarget | null) => getEnabledElements().some(({ viewport }) => viewport.element.contains(target as Node))

/** Whether no other button is down. */
const isAlone = ({ buttons: down }: MouseEvent) => (down & (down - 1)) === 0

function hearPress(event: MouseEvent): void {
  // A button that is pressed while another one is down does nothing.
  if (press && !isAlone(event)) return event.stopPropagation()
  // The toolkit would take this press for the one that it holds back.
  if (held && held.button !== event.button) passClickOn()
  if (!isOnImage(event.target)) return passClickOn()
  const next: typeof press = { event, on: event.target, pointer: event }
  // What takes a press for itself ends its event.
  if (held) window.addEventListener('mousedown', () => (next.isOverlooked = true), { once: true })
  held = event
  press = next
}

function hearRelease(event: MouseEvent): void {
  // To a drawing that waits for its next point a double click is a click. The toolkit would give it neither of the two.
  if (event.detail > 1 && state.isInteractingWithTool) passClickOn()
  if (press && press.event.button !== event.button) event.stopPropagation()
  else press = undefined
}

function hearMove(event: MouseEvent): void {
  // Events that the program makes itself do not tell which buttons are down.
  if (!press || !event.isTrusted) return
  press.pointer = event
  // The button was released where the page did not hear of it, such as over another window.
  if (event.buttons === 0) return releaseButton()
  const { event: down, on, isOverlooked } = press
  if (!isOverlooked || Math.hypot(event.clientX - down.clientX, event.clientY - down.clientY) < DRAG_PX) return
  press = undefined
  passClickOn()
  // What the click has begun may still be dropped, and only then comes the next press.
  queueMicrotask(() => on?.dispatchEvent(new MouseEvent('mousedown', down)))
}

/** Listens for as long as the page lives. */
export function followPresses(): void {
  const hear = (types: readonly string[], act: (event: MouseEvent) => void) => {
    for (const type of types) globalThis.window?.addEventListener(type, (event) => act(event as MouseEvent), true)
  }
  hear(['mousedown', 'mouseup'], (event) => (buttons = event.buttons))
  hear(['mousedown'], hearPress)
  hear(['mouseup'], hearRelease)
  hear(['mousemove'], hearMove)
  hear([Enums.Events.MOUSE_DOWN, 'dblclick'], () => (held = undefined))
  hear(['wheel', 'keydown'], passClickOn)
  // The toolkit listens further inside and must have heard of the release before. It takes no click for the second one of a
  // double click that has been handed on.
  globalThis.window?.addEventListener('mouseup', ({ detail }) => detail < 2 && isOnDrawing() && passClickOn())
}
