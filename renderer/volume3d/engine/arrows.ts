/**
 * Arrows with a text that point at something in the volume. They are kept as drawings like all others, so that undo,
 * styles and the delete menu work with them. They are drawn and moved by our own code, since the toolkit's arrows
 * vanish when the view is turned.
 */
import { eventTarget, triggerEvent } from '@cornerstonejs/core'
import { annotation as toolkit, Enums } from '@cornerstonejs/tools'
import { createStore } from 'zustand/vanilla'
import type { Vector3 } from '#shared/geometry/vectors.ts'
import { allAnnotations, deselectAnnotations, drawnOn, removeAnnotations, selectedAnnotations, showDrawingsOn, type Annotation } from '../../imaging/index.ts'
import { beginEdit, followDrawings, restyle, selectedDrawings, toolOf } from '../../tools/index.ts'
import { CANVAS_ID } from '../scene/cut-steps.ts'

export type Arrow = {
  readonly id: string
  readonly tip: Vector3
  readonly tail: Vector3
  /** Where the text was moved to; null while it stands at the tail. */
  readonly textAt: Vector3 | null
  readonly text: string
  readonly isSelected: boolean
  readonly annotation: Annotation
}

export const arrows = createStore<readonly Arrow[]>(() => [])

const { toolkit: TOOL } = toolOf('arrow')

/** The id of the volume that is shown; empty while there is none. */
let shownVolumeId = ''

const ofVolume = () => allAnnotations().filter((each) => shownVolumeId !== '' && drawnOn(each) === shownVolumeId)

function arrowOf(annotation: Annotation): Arrow {
  const { handles, label } = annotation.data
  const [tip, tail] = (handles?.points ?? []) as unknown as [Vector3, Vector3]
  return {
    id: annotation.annotationUID!, tip, tail, text: label ?? '', annotation,
    textAt: handles?.textBox?.hasMoved ? (handles.textBox.worldPosition as unknown as Vector3) : null,
    isSelected: selectedAnnotations().includes(annotation),
  }
}

const readAgain = () => arrows.setState(ofVolume().map(arrowOf), true)

/** Shows the arrows of a volume, also those drawn when it was shown before. Answers the function that hides them. */
export function followArrows(volumeId: string): () => void {
  shownVolumeId = volumeId
  const hides = [volumeId, CANVAS_ID].map(showDrawingsOn)
  readAgain()
  const ends = [
    followDrawings({ onDrawn: (drawing) => restyle([drawing], {}), onBack: readAgain, onChanged: readAgain, onRemoved: readAgain }),
    selectedDrawings.subscribe(readAgain),
  ]
  return () => {
    for (const end of ends) end()
    for (const hide of hides) hide()
    shownVolumeId = ''
    arrows.setState([], true)
  }
}

export function selectArrow(id: string | undefined): void {
  deselectAnnotations(selectedAnnotations().filter(({ annotationUID }) => annotationUID !== id))
  if (id) toolkit.selection.setAnnotationSelected(id, true)
}

export function addArrow({ tip, tail, text }: Pick<Arrow, 'tip' | 'tail' | 'text'>): void {
  const drawing: Annotation = {
    annotationUID: crypto.randomUUID(),
    highlighted: false,
    invalidated: false,
    metadata: { toolName: TOOL, FrameOfReferenceUID: shownVolumeId, volumeId: shownVolumeId } as Annotation['metadata'],
    data: { label: text, handles: { points: [[...tip], [...tail]], activeHandleIndex: null, textBox: { hasMoved: false, worldPosition: [...tail] } } },
  }
  toolkit.state.addAnnotation(drawing, shownVolumeId)
  triggerEvent(eventTarget, Enums.Events.ANNOTATION_COMPLETED, { annotation: drawing })
  selectArrow(drawing.annotationUID)
}

/** Makes one step for undo of all that happens to the arrow until the answered function is called. */
export const beginArrowChange = ({ annotation }: Arrow): (() => void) => beginEdit([shownVolumeId], (each) => each === annotation)

export function changeArrow({ annotation }: Arrow, change: Partial<Pick<Arrow, 'tip' | 'tail' | 'textAt' | 'text'>>): void {
  const { tip, tail, textAt, text } = { ...arrowOf(annotation), ...change }
  const { handles } = annotation.data
  if (!handles) return
  handles.points = [[...tip], [...tail]]
  if (textAt) handles.textBox = { ...handles.textBox, hasMoved: true, worldPosition: [...textAt] }
  annotation.data.label = text
  triggerEvent(eventTarget, Enums.Events.ANNOTATION_MODIFIED, { annotation })
}

export function clearArrows(): void {
  const finish = beginEdit([shownVolumeId])
  removeAnnotations(ofVolume())
  finish()
}
