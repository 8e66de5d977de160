/** Tells of what is drawn, each drawing once. The toolkit says "completed" also of what was cancelled or is put back. */
import { Enums as CoreEnums, eventTarget, getEnabledElementByViewportId, type Types as CoreTypes } from '@cornerstonejs/core'
import { AnnotationTool, cursors, Enums, state, ToolGroupManager, type Types } from '@cornerstonejs/tools'
import { pushEscape } from '../../ui/index.ts'
import { noteVolume, removeAnnotations, type Annotation } from './annotations.ts'
import { passClickOn } from './quick-clicks.ts'

const { Events } = Enums

/** What is being drawn. Escape drops it. */
const begun = new Map<Annotation, { readonly viewportId: string; readonly forgetEscape: () => void }>()
const finished = new WeakSet<Annotation>()

function noteEnd(annotation: Annotation): void {
  begun.get(annotation)?.forgetEscape()
  begun.delete(annotation)
}

/** What is complete without the user's having drawn it: written by a program, or put back. */
export function markFinished(annotations: readonly Annotation[]): void {
  for (const annotation of annotations) {
    finished.add(annotation)
    noteEnd(annotation)
  }
}

/** Lets go of what the mouse holds, and drops a drawing that is not finished. */
export function cancelDrawing(viewportId: string): void {
  const element = getEnabledElementByViewportId(viewportId)?.viewport.element
  if (!element) return
  const unfinished = [...begun].filter(([, on]) => on.viewportId === viewportId).map(([annotation]) => annotation)
  markFinished(unfinished)
  // The toolkit's own way passes over tools whose drawing lies on another slice by now.
  for (const tool of Object.values(ToolGroupManager.getToolGroupForViewport(viewportId)?.getToolInstances() ?? {})) {
    if (tool instanceof AnnotationTool) tool.cancel(element)
  }
  state.isInteractingWithTool = false
  removeAnnotations(unfinished)
}

/** An angle that lacks a side. An arrow that waits for its words is whole. */
export function dropHalfDrawn(viewportId: string): void {
  passClickOn()
  if (state.isInteractingWithTool) cancelDrawing(viewportId)
}

/** Wherever it is being drawn. Answers whether there was anything. */
export function dropAnyHalfDrawn(): boolean {
  const [drawing] = begun.values()
  if (!drawing || !state.isInteractingWithTool) return false
  cancelDrawing(drawing.viewportId)
  return true
}

/** The toolkit hides the pointer where a label is put down, and forgets it there when the label comes to nothing. */
export function showPointer(viewportId: string): void {
  const element = getEnabledElementByViewportId(viewportId)?.viewport.element
  if (element) cursors.elementCursor.resetElementCursor(element)
}

/** Begun and ended at one place: a line without a length, an angle without a side. Words need none. */
function isWithoutSize({ data }: Annotation): boolean {
  const points = data.handles?.points ?? []
  // What the toolkit works out for no length is no number.
  const areOne = ([a, b]: readonly CoreTypes.Point3[]) => a && b && !a.some((value, axis) => Math.abs(value - b[axis]!) > 0)
  return !data.label && [points, points.slice(-2)].some(areOne)
}

type AnnotationListener = {
  /** The user has finished a new one. It may already be gone, when it only pointed at a region. */
  readonly onDrawn: (annotation: Annotation) => void
  /** Moved, reshaped or measured anew, also while it is being drawn. */
  readonly onChanged: (annotation: Annotation) => void
  readonly onRemoved: (annotation: Annotation) => void
  readonly onSelected: () => void
}

/** For as long as the page lives. */
export function followAnnotations(listener: AnnotationListener): void {
  const hear = <Detail>(type: Enums.Events, tell: (detail: Detail) => void) =>
    eventTarget.addEventListener(type, (event: Event) => tell((event as CustomEvent<Detail>).detail))

  hear<Types.EventTypes.AnnotationAddedEventDetail>(Events.ANNOTATION_ADDED, ({ annotation, viewportId }) => {
    if (!viewportId || finished.has(annotation)) return
    begun.set(annotation, { viewportId, forgetEscape: pushEscape(() => dropHalfDrawn(viewportId)) })
    noteVolume(annotation, getEnabledElementByViewportId(viewportId)?.viewport)
    dropWhenSliceChanges(annotation, viewportId)
  })
  hear<Types.EventTypes.AnnotationCompletedEventDetail>(Events.ANNOTATION_COMPLETED, ({ annotation }) => {
    if (finished.has(annotation)) return
    markFinished([annotation])
    if (isWithoutSize(annotation)) removeAnnotations([annotation])
    else listener.onDrawn(annotation)
  })
  hear<Types.EventTypes.AnnotationModifiedEventDetail>(Events.ANNOTATION_MODIFIED, ({ annotation }) => listener.onChanged(annotation))
  hear<Types.EventTypes.AnnotationRemovedEventDetail>(Events.ANNOTATION_REMOVED, ({ annotation }) => {
    noteEnd(annotation)
    listener.onRemoved(annotation)
  })
  hear<Types.EventTypes.AnnotationSelectionChangeEventDetail>(Events.ANNOTATION_SELECTION_CHANGE, listener.onSelected)
}

/** Half an angle on one slice and half on the next would measure nothing. */
function dropWhenSliceChanges(annotation: Annotation, viewportId: string): void {
  const element = getEnabledElementByViewportId(viewportId)?.viewport.element
  const drop = () => {
    if (!finished.has(annotation)) dropHalfDrawn(viewportId)
  }
  element?.addEventListener(CoreEnums.Events.STACK_NEW_IMAGE, drop, { once: true })
}
