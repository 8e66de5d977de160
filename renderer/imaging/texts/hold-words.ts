import { getEnabledElement } from '@cornerstonejs/core'
import { Enums, state, type Types } from '@cornerstonejs/tools'
import { along, type Vector3 } from '#shared/geometry/vectors.ts'
import { holdAnnotation } from '../annotations/annotation-events.ts'
import { redrawAnnotations, type Annotation } from '../annotations/annotations.ts'
import { wordsIn } from './tool-texts.ts'
import { putWords, wordsPlaceOf } from './words-place.ts'

const { MOUSE_DRAG, MOUSE_UP, MOUSE_CLICK, TOUCH_DRAG, TOUCH_END } = Enums.Events

/** Moves the words beside a drawing with the hand, until it lets go. */
export function holdWords({ detail: { element } }: Types.EventTypes.InteractionEventType, annotation: Annotation): void {
  const { x = 0, y = 0, width = 0, height = 0 } = wordsIn(element, annotation) ?? {}
  const start = getEnabledElement(element)!.viewport.canvasToWorld([x + width / 2, y + height / 2]) as Vector3
  const finish = holdAnnotation(annotation)
  const released = new AbortController()
  const hear = (types: readonly string[], act: (event: Types.EventTypes.InteractionEventType) => void) => {
    for (const type of types) element.addEventListener(type, (event) => act(event as Types.EventTypes.InteractionEventType), { signal: released.signal })
  }
  state.isInteractingWithTool = true
  hear([MOUSE_DRAG, TOUCH_DRAG], ({ detail }) => {
    putWords(annotation, along(wordsPlaceOf(annotation) ?? start, [1, detail.deltaPoints.world as Vector3]))
    redrawAnnotations()
  })
  hear([MOUSE_UP, MOUSE_CLICK, TOUCH_END], () => {
    released.abort()
    state.isInteractingWithTool = false
    finish()
  })
}
