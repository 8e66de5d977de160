/**
 * Knows what is being drawn, and ends it where it cannot go on. Reports each drawing once, while the toolkit also says "completed" of
 * drawings that were cancelled or put back.
 */
import { eventTarget, getEnabledElementByViewportId, getEnabledElements, type Types as CoreTypes } from '@cornerstonejs/core'
import { type AngleTool, AnnotationTool, cursors, Enums, state, ToolGroupManager, type Types } from '@cornerstonejs/tools'
import { endAll, pushEscape } from '../../ui/index.ts'
import { noteVolume, removeAnnotations, type Annotation } from './annotations.ts'
import { mannerOf } from './manners.ts'
import { isPressedOn, passClickOn, releaseButton } from './presses.ts'

const { Events } = Enums

/** The drawings that are being made. The Escape key drops them. */
const begun = new Map<Annotation, { readonly viewportId: string; readonly forget: () => void }>()
const finished = new WeakSet<Annotation>()

function noteEnd(annotation: Annotation): void {
  begun.get(annotation)?.forget()
  begun.delete(annotation)
}

/** Marks drawings as complete that the user has not just drawn: a program wrote them, or they were put back. */
export function markFinished(annotations: readonly Annotation[]): void {
  for (const annotation of annotations) {
    finished.add(annotation)
    noteEnd(annotation)
  }
}

/** What finishes the drawing that waits for its words, by the viewport's id. */
const waiting = new Map<string, () => void>()

/**
 * Call when a drawing is complete but for its words. `finish` is called if the viewport or its tools go before these are
 * there. Answers the function to call once they are.
 */
export function awaitWords(viewportId: string, finish: () => void): () => void {
  waiting.set(viewportId, finish)
  return () => void waiting.delete(viewportId)
}

/** The finished drawing that the hand is changing. */
let held: Annotation | undefined

/** Whether the user has begun this drawing and not finished it yet. */
export const isBeingDrawn = (annotation: Annotation): boolean => begun.has(annotation)

/** Whether the user is just making or changing this drawing. */
export const isInHand = (annotation: Annotation): boolean => isBeingDrawn(annotation) || annotation === held

const elementOf = (viewportId: string) => getEnabledElementByViewportId(viewportId)?.viewport.element

export const unfinishedOn = (viewportId: string): Annotation[] => [...begun].filter(([, on]) => on.viewportId === viewportId).map(([annotation]) => annotation)

/** Whether an angle there has its first line, and waits for the next one. */
export const lacksLineOn = (viewportId: string): boolean => unfinishedOn(viewportId).some(({ metadata }) => {
  const tool = ToolGroupManager.getToolGroupForViewport(viewportId)?.getToolInstance(metadata?.toolName ?? '') as Partial<AngleTool> | undefined
  return mannerOf(metadata?.toolName).drawsByClicks === true && (tool?.editData?.handleIndex ?? 0) > 1
})

/** Whether a drawing lacks a part there, also between two clicks. */
export const isBeingDrawnOn = (viewportId: string): boolean => unfinishedOn(viewportId).length > 0

/** Removes a drawing that is not finished, and ends what the hand does. A drawing that only lacks its words stays. */
export function cancelDrawing(viewportId: string): void {
  waiting.get(viewportId)?.()
  const element = elementOf(viewportId)
  if (!element) return
  const unfinished = unfinishedOn(viewportId)
  markFinished(unfinished)
  // The toolkit's own function leaves out tools whose drawing lies on another slice by now.
  const tools = Object.values(ToolGroupManager.getToolGroupForViewport(viewportId)?.getToolInstances() ?? {})
  endAll(tools.filter((tool) => tool instanceof AnnotationTool).map((tool) => () => {
    tool.cancel(element)
    // When it is cancelled, the toolkit does not tell that a change has ended.
    tool.doneEditMemo()
  }))()
  // The tools don't let go of a drawing that they have not moved yet.
  if (isPressedOn(element)) releaseButton()
  // A drawing that was begun in another viewport goes on, also when this one closes.
  if (begun.size === 0) state.isInteractingWithTool = false
  removeAnnotations(unfinished)
}

/** Drops a drawing that was only begun. One that only lacks its words stays. */
export function dropBegun(viewportId: string): void {
  if (!waiting.has(viewportId)) cancelDrawing(viewportId)
}

/** Whether the toolkit is just telling its tools what the mouse does. An error at that time is one of theirs. */
let areToolsTold = false

function noteToolsTold(): void {
  areToolsTold = true
  queueMicrotask(() => (areToolsTold = false))
}

/**
 * A tool that has failed over its drawing would fail again with each movement of the mouse, and keep all others from their work. The
 * window reports the error itself.
 */
function cancelAfterError(): void {
  if (!areToolsTold || !state.isInteractingWithTool) return
  for (const { viewport } of getEnabledElements()) cancelDrawing(viewport.id)
}

/** Ends what the hand does to a drawing, as if the button had been released. */
export function endMovement(): void {
  if (state.isInteractingWithTool) releaseButton()
}

/**
 * Drops a drawing that lacks a part, such as the second side of an angle. One that the hand still holds stays as it is by now,
 * and an arrow only waits for its words. Call before another image or tool comes, which would get the rest of the drawing.
 */
export function dropHalfDrawn(viewportId: string): void {
  passClickOn()
  const element = elementOf(viewportId)
  if (element && isPressedOn(element)) endMovement()
  if (state.isInteractingWithTool && unfinishedOn(viewportId).length > 0) cancelDrawing(viewportId)
}

/** Drops the drawing that is being made, in whichever viewport. Answers whether there was one. */
export function dropAnyHalfDrawn(): boolean {
  const [drawing] = begun.values()
  if (!drawing || !state.isInteractingWithTool) return false
  cancelDrawing(drawing.viewportId)
  return true
}

/** The toolkit hides the pointer where a label is put down, and leaves it hidden when the label is given up. */
export function showPointer(viewportId: string): void {
  const element = elementOf(viewportId)
  if (element) cursors.elementCursor.resetElementCursor(element)
}

/**
 * Whether a drawing began and ended at the same point, as a line without a length or an angle without a side. A label
 * needs no size.
 */
function isWithoutSize({ data }: Annotation): boolean {
  const points = data.handles?.points ?? []
  // For such a drawing the toolkit computes coordinates that are no numbers, and these must count as equal too.
  const areOne = ([a, b]: readonly CoreTypes.Point3[]) => a && b && !a.some((value, axis) => Math.abs(value - b[axis]!) > 0)
  return !data.label && [points, points.slice(-2)].some(areOne)
}

type AnnotationListener = {
  /** The user begins a new drawing. Answers the function to call when that is finished or given up. */
  readonly onBegun: () => () => void
  /** The user begins to change a finished drawing. Answers the function to call when he has done so, or when he did not mean to. */
  readonly onHeld: (annotation: Annotation) => (isMeant: boolean) => void
  /** The user has finished a new drawing. It may already have been removed, if it only served to choose a region. */
  readonly onDrawn: (annotation: Annotation) => void
  /** A drawing was moved, reshaped or measured anew. This is also called while it is being drawn. */
  readonly onChanged: (annotation: Annotation) => void
  readonly onRemoved: (annotation: Annotation) => void
  readonly onSelected: () => void
}

let tellHeld: AnnotationListener['onHeld'] | undefined

/** Whether the user means what the hand is doing to a finished drawing. */
let isMeant = true

/** Call before a finished drawing is changed by hand, and the answered function afterwards. */
export function holdAnnotation(annotation: Annotation): () => void {
  const letGo = tellHeld?.(annotation)
  return () => letGo?.(isMeant)
}

/** Makes the hand let go of a finished drawing, by `release`, and puts that back as it was. */
export function giveUpChange(release: () => void): void {
  isMeant = false
  release()
  // The tools' changes end in a microtask, too.
  queueMicrotask(() => (isMeant = true))
}

/**
 * The outline that the user has closed while he is still drawing. What he does to it until he releases the button belongs to
 * drawing it.
 */
let stillDrawn: Annotation | undefined

/** Tells that the user has let go of a finished drawing. */
let tellLetGo: (() => void) | undefined

/**
 * Waits until the toolkit has done all that the release of the button leads to. It says that a change is over before it
 * writes the last points of an outline, and also where the hand goes on with another part of it.
 */
function noteRest(): void {
  queueMicrotask(() => {
    if (state.isInteractingWithTool) return
    stillDrawn = undefined
    held = undefined
    tellLetGo?.()
    tellLetGo = undefined
  })
}

/** The toolkit's tools tell when the user moves or reshapes a drawing, for a history of their own that nobody needs here. */
function followHands(): void {
  const tools = AnnotationTool.prototype
  tools['createMemo'] = (_element: HTMLDivElement, annotation: Annotation) => {
    held = annotation
    if (finished.has(annotation) && annotation !== stillDrawn) tellLetGo ??= holdAnnotation(annotation)
  }
  tools.doneEditMemo = noteRest
}

/** Tells the listener of each change to a drawing, for as long as the page lives. */
export function followAnnotations(listener: AnnotationListener): void {
  tellHeld = listener.onHeld
  followHands()
  for (const type of [Events.MOUSE_DOWN, Events.MOUSE_MOVE, Events.MOUSE_DRAG, Events.MOUSE_UP, Events.MOUSE_CLICK, Events.MOUSE_DOUBLE_CLICK]) {
    globalThis.window?.addEventListener(type, noteToolsTold, true)
  }
  globalThis.window?.addEventListener('error', cancelAfterError)
  const hear = <Detail>(type: Enums.Events, tell: (detail: Detail) => void) =>
    eventTarget.addEventListener(type, (event: Event) => tell((event as CustomEvent<Detail>).detail))

  hear<Types.EventTypes.AnnotationAddedEventDetail>(Events.ANNOTATION_ADDED, ({ annotation, viewportId }) => {
    if (!viewportId || finished.has(annotation)) return
    const forgetEscape = pushEscape(() => state.isInteractingWithTool && cancelDrawing(viewportId))
    begun.set(annotation, { viewportId, forget: endAll([forgetEscape, listener.onBegun()]) })
    noteVolume(annotation, getEnabledElementByViewportId(viewportId)?.viewport)
  })
  hear<Types.EventTypes.AnnotationCompletedEventDetail>(Events.ANNOTATION_COMPLETED, ({ annotation }) => {
    if (finished.has(annotation)) return
    markFinished([annotation])
    stillDrawn = annotation
    noteRest()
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
