/** Clicks that begin no drawing. In the toolkit each begins a line, which then follows the pointer. */
import { Enums, state, type Types } from '@cornerstonejs/tools'
import { isPressSpent } from '../../ui/index.ts'
import { dropBegun, unfinishedOn } from '../annotations/annotation-events.ts'
import { selectAnnotation, type Annotation } from '../annotations/annotations.ts'
import { drawingAt } from './drawing-at.ts'
import { doesClickSelect } from './press-on-drawing.ts'

const { MOUSE_DOWN, MOUSE_UP, MOUSE_CLICK } = Enums.Events

/** The hand never rests quite still. The toolkit uses the same distance. */
const STILL_PX = 3

/** The presses that had closed a panel or chosen the cell. The toolkit may tell of them only after the next one. */
const spent = new WeakSet<Event>()

/** The press that lasts, if it may begin a drawing, and the older drawing that it meets. */
let press: { readonly isSpent: boolean; readonly on: Annotation | undefined } | undefined

function hearDown({ detail: { event, viewportId, currentPoints } }: Types.EventTypes.MouseDownEventType): void {
  press = state.isInteractingWithTool ? undefined : { isSpent: spent.has(event as Event), on: drawingAt(viewportId, currentPoints.canvas) }
}

function hearUp({ detail: { viewportId, startPoints, currentPoints } }: Types.EventTypes.MouseUpEventType): void {
  const [[x, y], [toX, toY]] = [startPoints.canvas, currentPoints.canvas]
  if (!press || Math.abs(toX - x) + Math.abs(toY - y) > STILL_PX) return
  const { isSpent, on } = press
  // The tools hear of it after the window.
  queueMicrotask(() => {
    const [begun] = unfinishedOn(viewportId)
    if (!begun || !(isSpent || (on && doesClickSelect(begun)))) return
    dropBegun(viewportId)
    if (on) selectAnnotation(on)
  })
}

/** Listens for as long as the page lives. */
export function followIdleClicks(): void {
  const hear = (type: string, act: (event: never) => void) => globalThis.window?.addEventListener(type, act as (event: Event) => void, true)
  hear('mousedown', (event: MouseEvent) => isPressSpent() && spent.add(event))
  hear(MOUSE_DOWN, hearDown)
  for (const type of [MOUSE_UP, MOUSE_CLICK]) hear(type, hearUp)
}
