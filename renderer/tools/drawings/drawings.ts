/**
 * Owns all that is drawn on images. When a drawing is new, a listener may claim it for a purpose of its own. Otherwise the
 * history for undo notes it first, and then all listeners hear of it.
 */
import { createStore } from 'zustand/vanilla'
import { reportUsage } from '../../analytics/index.ts'
import {
  allAnnotations, annotationsOfViewport, annotationsOn, cancelDrawing, deselectAnnotations, drawnOn, dropAnyHalfDrawn, endMovement,
  exchangeAnnotations, findAnnotation, followAnnotations, isOnPicture, isShownSomewhere, markFinished, moveWithPlanes, redrawAnnotations, removeAnnotations,
  selectedAnnotations, wordsWayOf, type Annotation,
} from '../../imaging/index.ts'
import { toolOfAnnotation, TOOLS, type ToolId } from '../records/tools.ts'
import { copyAnnotations } from './copy-annotations.ts'
import { nextStep, NO_HISTORY, withStep, withReversed, type Direction, type Step } from './history.ts'

type DrawingListener = {
  /**
   * Called with each new drawing before all others. Answer true if it is no drawing to keep but serves something else, such
   * as the line of a calibration or a stroke that erases. It is then no step for undo. What it leads to can be one, by
   * `beginEdit`.
   */
  readonly claim?: (annotation: Annotation) => boolean
  /** Called with each new drawing that nobody has claimed. It is already a step for undo. */
  readonly onDrawn?: (annotation: Annotation) => void
  /** Called with each drawing that undo or redo has brought back. */
  readonly onBack?: (annotation: Annotation) => void
  /** Called with all that undo or redo has changed. */
  readonly onReversed?: (drawings: readonly Annotation[]) => void
  readonly onChanged?: (annotation: Annotation) => void
  readonly onRemoved?: (annotation: Annotation) => void
}

const listeners = new Set<DrawingListener>()

/** Tells the listener of each change to a drawing, until the answered function is called. */
export function followDrawings(listener: DrawingListener): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

export const history = createStore(() => NO_HISTORY)

/** The selected drawings. The list is a new one after each change to the selection, and to any drawing. */
export const selectedDrawings = createStore<readonly Annotation[]>(() => [])

const noteSelection = () => selectedDrawings.setState(selectedAnnotations(), true)

const imagesBeneath = (annotations: readonly Annotation[]) => annotations.flatMap((annotation) => drawnOn(annotation) ?? [])
const idsOf = (annotations: readonly Annotation[]) => annotations.flatMap(({ annotationUID }) => annotationUID ?? [])

const record = (step: Step) => history.setState((before) => withStep(before, step))

followAnnotations({
  onBegun: () => beginDrawing(dropAnyHalfDrawn),
  onHeld: (annotation) => beginChange([annotation]),
  onDrawn(annotation) {
    const tool = toolOfAnnotation(annotation.metadata?.toolName)
    if (!tool || [...listeners].some(({ claim }) => claim?.(annotation))) return
    // The tool that sets the window from a region has removed its drawing by now.
    const stays = findAnnotation(annotation.annotationUID ?? '') === annotation
    if (stays) record({ images: imagesBeneath([annotation]), brought: idsOf([annotation]), took: [] })
    if (tool.feature) reportUsage({ type: 'featureUsed', feature: tool.feature })
    if (tool.region) reportUsage({ type: 'featureResult', feature: 'roi', result: 'ok', roiType: tool.region })
    if (stays) for (const { onDrawn } of listeners) onDrawn?.(annotation)
    noteSelection()
  },
  onChanged(annotation) {
    for (const { onChanged } of listeners) onChanged?.(annotation)
    noteSelection()
  },
  onRemoved(annotation) {
    for (const { onRemoved } of listeners) onRemoved?.(annotation)
    noteSelection()
  },
  onSelected: noteSelection,
})

/**
 * Notes a step for undo on something that is no annotation of the toolkit, such as a lesion. `reversal` takes the step back
 * and answers the function that does it again, which answers one that takes it back, and so on. `isThere` tells whether what
 * they change still exists.
 */
export function recordOwnStep(images: readonly string[], reversal: Reversal, isThere: () => boolean): void {
  const stepOf = (next: Reversal): Step => ({ images, brought: [], took: [], own: { takeBack: () => stepOf(next()), isThere } })
  record(stepOf(reversal))
}

type Reversal = () => Reversal

type BegunDrawing = {
  /** Takes back the latest part of it. */
  readonly takeBack: () => void
  /** The steps that were there when it began. The others are newer, such as a length drawn in another cell since. */
  readonly older: readonly Step[]
}

/** All that is being drawn. */
export const inHand = createStore<readonly BegunDrawing[]>(() => [])

/** Until the answered function is called, undo calls `takeBack` and leaves older drawings alone. */
export function beginDrawing(takeBack: () => void): () => void {
  const drawing = { takeBack, older: history.getState().undo }
  inHand.setState((before) => [...before, drawing], true)
  return () => inHand.setState((before) => before.filter((each) => each !== drawing), true)
}

/** Whether to reverse the step would change something that is on screen. */
const isLive = ({ images, brought, took, own }: Step) =>
  images.some(isShownSomewhere) && (own ? own.isThere() : took.length > 0 || brought.some((id) => findAnnotation(id) !== undefined))

export const canReverse = (direction: Direction): boolean =>
  (direction === 'undo' && inHand.getState().length > 0) || nextStep(history.getState(), direction, isLive) !== undefined

/** Takes back the last change to the drawings, or does it again. Answers whether there was one. */
export function reverse(direction: Direction): boolean {
  // A drawing that is not finished yet is the last thing that the user has done.
  if (direction === 'undo' && dropAnyHalfDrawn()) return true
  endMovement()
  for (const finish of begunEdits) finish()
  const step = nextStep(history.getState(), direction, isLive)
  const begun = direction === 'undo' ? inHand.getState().at(-1) : undefined
  if (begun && (!step || begun.older.includes(step))) {
    begun.takeBack()
    return true
  }
  if (!step) return false
  const opposite = step.own ? step.own.takeBack() : exchangeDrawings(step)
  history.setState((before) => withReversed(before, direction, step, opposite))
  if (!step.own) showReversed(step, opposite)
  return true
}

function showReversed({ took }: Step, opposite: Step): void {
  for (const annotation of took) for (const { onBack } of listeners) onBack?.(annotation)
  redrawAnnotations()
  const changed = [...without(took, opposite.took), ...without(opposite.took, took)]
  for (const { onReversed } of listeners) onReversed?.(changed)
}

/** Removes what the step has added and puts back what it has removed. Answers the step that does it again. */
function exchangeDrawings({ images, brought, took }: Step): Step {
  // The drawings are taken as they are now, with all that was changed since the step, so that redo loses none of it.
  const gone = brought.flatMap((id) => findAnnotation(id) ?? [])
  markFinished(took)
  exchangeAnnotations(gone, took)
  return { images, brought: idsOf(took), took: gone }
}

/** What the user can see of a drawing and change. The rest is computed from it. */
const contentOf = (annotation: Annotation) => {
  const { annotationUID, data: { handles, contour, label, mprMeasureStyle } } = annotation
  return JSON.stringify([annotationUID, handles?.points, wordsWayOf(annotation), contour, label, mprMeasureStyle])
}

/** The drawings that are not the same in the other list. */
function without(drawings: readonly Annotation[], others: readonly Annotation[]): readonly Annotation[] {
  const same = new Set(others.map(contentOf))
  return drawings.filter((drawing) => !same.has(contentOf(drawing)))
}

/** Edits whose end is still to come. */
const begunEdits = new Set<() => void>()

/**
 * Makes one step for undo of all that happens to the drawings on these images until the answered function is called, or until
 * something is taken back. `isConcerned` says which of the drawings belong to it. With `false` the answered function puts them back.
 */
export function beginEdit(images: readonly string[], isConcerned: (annotation: Annotation) => boolean = () => true): (isMeant?: boolean) => void {
  const concerned = () => annotationsOn(images).filter(isConcerned)
  const took = copyAnnotations(concerned())
  const finish = (isMeant?: boolean) => {
    if (!begunEdits.delete(finish)) return
    const now = concerned()
    markFinished(now)
    if (took.map(contentOf).join() === now.map(contentOf).join()) return
    const step = { images, brought: idsOf(now), took }
    if (isMeant === false) showReversed(step, exchangeDrawings(step))
    else record(step)
  }
  begunEdits.add(finish)
  return finish
}

/** The same for these drawings alone. */
export function beginChange(drawings: readonly Annotation[]): ReturnType<typeof beginEdit> {
  const ids = new Set(idsOf(drawings))
  return beginEdit(imagesBeneath(drawings), ({ annotationUID }) => ids.has(annotationUID ?? ''))
}

/** Deletes all these drawings in one step for undo. */
function deleteDrawings(drawings: readonly Annotation[]): void {
  if (drawings.length === 0) return
  const finish = beginChange(drawings)
  removeAnnotations(drawings)
  finish()
  redrawAnnotations()
}

export const deleteSelectedDrawings = (): void => deleteDrawings(selectedAnnotations())

/** Deletes what was drawn with these tools on the images of one cell. Answers how much of it was on slices that are not on screen. */
export function clearDrawings(viewportId: string, tools: readonly ToolId[]): number {
  cancelDrawing(viewportId)
  const names: readonly (string | undefined)[] = tools.map((tool) => TOOLS[tool].toolkit)
  const drawings = annotationsOfViewport(viewportId).filter(({ metadata }) => names.includes(metadata?.toolName))
  const elsewhere = drawings.filter((drawing) => !isOnPicture(drawing, viewportId)).length
  deleteDrawings(drawings)
  return elsewhere
}

/**
 * Call when a cell has come to show other images. Drawings that are out of sight are no longer selected, and undo may reach
 * other steps than before.
 */
export function noteShownImages(): void {
  moveWithPlanes(allAnnotations())
  deselectAnnotations(selectedAnnotations().filter((annotation) => !isShownSomewhere(drawnOn(annotation) ?? '')))
  history.setState((before) => ({ ...before }))
}

/** Call when the source is closed. Until then drawings stay with their images, even if these are not on screen. */
export function forgetAllDrawings(): void {
  begunEdits.clear()
  removeAnnotations(allAnnotations())
  history.setState(NO_HISTORY)
}
