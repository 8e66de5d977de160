/**
 * Clicks that begin no drawing. In the toolkit each begins a line, which then follows the pointer. A finger shows nothing of that, and also
 * taps to point at something, so the next line would begin where it had tapped.
 */
import { Enums, state, type Types } from '@cornerstonejs/tools'
import { isPressSpent } from '../../ui/index.ts'
import { dropBegun, unfinishedOn } from '../annotations/annotation-events.ts'
import { selectAnnotation, type Annotation } from '../annotations/annotations.ts'
import { drawingAt, isByFinger, reachOf } from './drawing-at.ts'
import { doesClickSelect } from './press-on-drawing.ts'

const { MOUSE_DOWN, MOUSE_UP, MOUSE_CLICK, TOUCH_START, TOUCH_END } = Enums.Events

/** The hand never rests quite still. The toolkit uses the same distance. */
const STILL_PX = 3

/** A finger rolls as it taps. The browser tells of no movement within 15 px of the place, in whichever direction. */
const FINGER_STILL_PX = 21

/** The press that brings the window back to the front follows the focus within a few milliseconds. */
const FRONT_MS = 100
let focusedAt = -Infinity

/** The presses that had closed a panel, chosen the cell or brought the window back. The toolkit may tell of them only after the next one. */
const spent = new WeakSet<Event>()

/** The press that lasts, if it may begin a drawing, and the older drawing that it meets. */
let press: { readonly isSpent: boolean; readonly isTap: boolean; readonly on: Annotation | undefined } | undefined

function hearDown(down: Types.EventTypes.MouseDownEventType): void {
  const { event, viewportId, currentPoints } = down.detail
  press = state.isInteractingWithTool ? undefined : {
    isSpent: spent.has(event as Event), isTap: isByFinger(down), on: drawingAt(viewportId, currentPoints.canvas, reachOf(down)),
  }
}

function hearUp({ detail: { viewportId, startPoints, currentPoints } }: Types.EventTypes.MouseUpEventType): void {
  const [[x, y], [toX, toY]] = [startPoints.canvas, currentPoints.canvas]
  if (!press) return
  const { isSpent, isTap, on } = press
  if (Math.abs(toX - x) + Math.abs(toY - y) > (isTap ? FINGER_STILL_PX : STILL_PX)) return
  // The tools hear of it after the window.
  queueMicrotask(() => {
    const [begun] = unfinishedOn(viewportId)
    if (!begun || !(isSpent || ((on || isTap) && doesClickSelect(begun)))) return
    dropBegun(viewportId)
    if (on) selectAnnotation(on)
  })
}

/** Listens for as long as the page lives. */
export function followIdleClicks(): void {
  const hear = (type: string, act: (event: never) => void) => globalThis.window?.addEventListener(type, act as (event: Event) => void, true)
  globalThis.window?.addEventListener('focus', () => (focusedAt = performance.now()))
  for (const type of ['mousedown', 'touchstart']) {
    hear(type, (event: Event) => (isPressSpent() || performance.now() - focusedAt < FRONT_MS) && spent.add(event))
  }
  for (const type of [MOUSE_DOWN, TOUCH_START]) hear(type, hearDown)
  for (const type of [MOUSE_UP, MOUSE_CLICK, TOUCH_END]) hear(type, hearUp)
}
