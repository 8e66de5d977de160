import { getEnabledElement } from '@cornerstonejs/core'
import { state, type Types } from '@cornerstonejs/tools'
import { along, type Vector3 } from '#shared/geometry/vectors.ts'
import { holdAnnotation } from '../annotations/annotation-events.ts'
import { redrawAnnotations, type Annotation } from '../annotations/annotations.ts'
import { followHand } from '../annotations/follow-hand.ts'
import { wordsIn } from './tool-texts.ts'
import { putWords, wordsPlaceOf } from './words-place.ts'

/** Moves the words beside a drawing with the hand, until it lets go. */
export function holdWords({ detail: { element } }: Types.EventTypes.InteractionEventType, annotation: Annotation): void {
  const { x = 0, y = 0, width = 0, height = 0 } = wordsIn(element, annotation) ?? {}
  const start = getEnabledElement(element)!.viewport.canvasToWorld([x + width / 2, y + height / 2]) as Vector3
  const finish = holdAnnotation(annotation)
  state.isInteractingWithTool = true
  followHand(element, ({ deltaPoints }) => {
    putWords(annotation, along(wordsPlaceOf(annotation) ?? start, [1, deltaPoints.world as Vector3]))
    redrawAnnotations()
  }, () => {
    state.isInteractingWithTool = false
    finish()
  })
}
