/**
 * Arrows with a text that point at something in the volume. They are kept as drawings like all others, so that undo,
 * styles and the delete menu work with them. They are drawn and moved by our own code, since the toolkit's arrows
 * vanish when the view is turned.
 */
import { eventTarget, triggerEvent } from '@cornerstonejs/core'
import { annotation as toolkit, Enums } from '@cornerstonejs/tools'
import { createStore } from 'zustand/vanilla'
import type { Vector3 } from '#shared/geometry/vectors.ts'
import { placeInPatient, pointOfPlace, type VolumeGrid } from '#shared/geometry/volume-grid.ts'
import {
  annotationsOn, deselectAnnotations, putWords, removeAnnotations, selectedAnnotations, showDrawingsOn, wordsPlaceOf, type Annotation,
} from '../../imaging/index.ts'
import { beginChange, beginEdit, followDrawings, restyle, selectedDrawings, toolOf } from '../../tools/index.ts'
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

/** The volume that is shown. */
let shown: VolumeGrid | undefined

const drawings = () => annotationsOn([CANVAS_ID])

/**
 * The drawings keep places in the patient. The volume in which the gantry tilt is corrected has the same tissue elsewhere
 * than the one in which it is not, and the user may switch between them.
 */
const pointOf = (place: readonly number[]): Vector3 => pointOfPlace(shown!, place as Vector3)
const placeOf = (point: Vector3, grid = shown!) => [...placeInPatient(grid, point)] as [number, number, number]

function arrowOf(annotation: Annotation): Arrow {
  const { handles, label } = annotation.data
  const [tip, tail] = (handles?.points ?? []).map(pointOf) as [Vector3, Vector3]
  const words = wordsPlaceOf(annotation)
  return {
    id: annotation.annotationUID!, tip, tail, text: label ?? '', annotation,
    textAt: words ? pointOf(words) : null,
    isSelected: selectedAnnotations().includes(annotation),
  }
}

const readAgain = () => arrows.setState(drawings().map(arrowOf), true)

/** Shows the arrows in this volume of the series, whichever they were drawn in. Answers the function that hides them. */
export function followArrows(grid: VolumeGrid): () => void {
  shown = grid
  const hide = showDrawingsOn(CANVAS_ID)
  readAgain()
  const ends = [
    followDrawings({ onDrawn: (drawing) => restyle([drawing], {}), onBack: readAgain, onChanged: readAgain, onRemoved: readAgain }),
    selectedDrawings.subscribe(readAgain),
  ]
  return () => {
    for (const end of ends) end()
    hide()
    shown = undefined
    arrows.setState([], true)
  }
}

export function selectArrow(id: string | undefined): void {
  deselectAnnotations(selectedAnnotations().filter(({ annotationUID }) => annotationUID !== id))
  if (id) toolkit.selection.setAnnotationSelected(id, true)
}

/** `grid` is the volume in which the ends were chosen. Another one may be on screen by now. */
export function addArrow({ tip, tail, text }: Pick<Arrow, 'tip' | 'tail' | 'text'>, grid: VolumeGrid): void {
  const drawing: Annotation = {
    annotationUID: crypto.randomUUID(),
    highlighted: false,
    invalidated: false,
    metadata: { toolName: TOOL, FrameOfReferenceUID: CANVAS_ID, volumeSpace: CANVAS_ID } as Annotation['metadata'],
    data: { label: text, handles: { points: [placeOf(tip, grid), placeOf(tail, grid)], activeHandleIndex: null } },
  }
  toolkit.state.addAnnotation(drawing, CANVAS_ID)
  triggerEvent(eventTarget, Enums.Events.ANNOTATION_COMPLETED, { annotation: drawing })
  selectArrow(drawing.annotationUID)
}

/** Makes one step for undo of all that happens to the arrow until the answered function is called. With `false`, that puts it back. */
export const beginArrowChange = ({ annotation }: Arrow): ReturnType<typeof beginChange> => beginChange([annotation])

export function changeArrow({ annotation }: Arrow, change: Partial<Pick<Arrow, 'tip' | 'tail' | 'textAt' | 'text'>>): void {
  const { tip, tail, text } = { ...arrowOf(annotation), ...change }
  const { handles } = annotation.data
  if (!handles) return
  handles.points = [placeOf(tip), placeOf(tail)]
  if (change.textAt) putWords(annotation, placeOf(change.textAt))
  annotation.data.label = text
  triggerEvent(eventTarget, Enums.Events.ANNOTATION_MODIFIED, { annotation })
}

export function clearArrows(): void {
  const finish = beginEdit([CANVAS_ID])
  removeAnnotations(drawings())
  finish()
}
