/**
 * The one owner of what is drawn on images. Whatever happens to a drawing is told here first and goes on in this
 * order: whoever claims a new one for himself, then undo, then everybody else.
 */
import { createStore } from 'zustand/vanilla'
import { reportUsage } from '../../analytics/index.ts'
import {
  allAnnotations, annotationsOfViewport, annotationsOn, cancelDrawing, deselectAnnotations, drawnOn, dropAnyHalfDrawn, findAnnotation,
  followAnnotations, isShownSomewhere, markFinished, putAnnotationsBack, redrawAnnotations, removeAnnotations, selectedAnnotations,
  type Annotation,
} from '../../imaging/index.ts'
import { toolOfAnnotation, TOOLS, type ToolId } from '../records/tools.ts'
import { copyAnnotations } from './copy-annotations.ts'
import { nextStep, NO_HISTORY, withStep, withReversed, type Direction, type Step } from './history.ts'

type DrawingListener = {
  /**
   * A new drawing, before anybody else hears of it. Whoever answers true has made it his own: the line of a
   * calibration, the stroke that erases. It is then no step for undo; what it leads to can be one, by `beginEdit`.
   */
  readonly claim?: (annotation: Annotation) => boolean
  /** A new one of the user's, already a step for undo. */
  readonly onDrawn?: (annotation: Annotation) => void
  /** Back after an undo or redo. */
  readonly onBack?: (annotation: Annotation) => void
  readonly onChanged?: (annotation: Annotation) => void
  readonly onRemoved?: (annotation: Annotation) => void
}

const listeners = new Set<DrawingListener>()

/** Answers the function that ends it. */
export function followDrawings(listener: DrawingListener): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

export const history = createStore(() => NO_HISTORY)

/** A new list with each change to the selection, or to anything that is drawn. */
export const selectedDrawings = createStore<readonly Annotation[]>(() => [])

const noteSelection = () => selectedDrawings.setState(selectedAnnotations(), true)

const imagesBeneath = (annotations: readonly Annotation[]) => annotations.flatMap((annotation) => drawnOn(annotation) ?? [])
const idsOf = (annotations: readonly Annotation[]) => annotations.flatMap(({ annotationUID }) => annotationUID ?? [])

const record = (step: Step) => history.setState((before) => withStep(before, step))

followAnnotations({
  onDrawn(annotation) {
    const tool = toolOfAnnotation(annotation.metadata?.toolName)
    if (!tool || [...listeners].some(({ claim }) => claim?.(annotation))) return
    // A region that only set the window is gone by now.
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
 * For what is drawn but no drawing of the toolkit's. `reversal` takes back what was done and answers the function that does
 * it again, which answers one that takes it back, and so on. `isThere` tells whether what it changes still exists.
 */
export function recordOwnStep(images: readonly string[], reversal: Reversal, isThere: () => boolean): void {
  const stepOf = (next: Reversal): Step => ({ images, brought: [], took: [], own: { takeBack: () => stepOf(next()), isThere } })
  record(stepOf(reversal))
}

type Reversal = () => Reversal

const isLive = ({ images, brought, took, own }: Step) =>
  images.some(isShownSomewhere) && (own ? own.isThere() : took.length > 0 || brought.some((id) => findAnnotation(id) !== undefined))

export const canReverse = (direction: Direction): boolean => nextStep(history.getState(), direction, isLive) !== undefined

/** Answers whether there was something to undo or redo. */
export function reverse(direction: Direction): boolean {
  // What is still being drawn is the last thing that was done.
  if (direction === 'undo' && dropAnyHalfDrawn()) return true
  const step = nextStep(history.getState(), direction, isLive)
  if (!step) return false
  if (step.own) {
    const opposite = step.own.takeBack()
    history.setState((before) => withReversed(before, direction, step, opposite))
    return true
  }
  const { images, brought, took } = step
  // As they are now, so that doing it again loses no later change.
  const gone = brought.flatMap((id) => findAnnotation(id) ?? [])
  markFinished(took)
  removeAnnotations(gone)
  putAnnotationsBack(took)
  history.setState((before) => withReversed(before, direction, step, { images, brought: idsOf(took), took: gone }))
  for (const annotation of took) for (const { onBack } of listeners) onBack?.(annotation)
  redrawAnnotations()
  return true
}

/**
 * For a program that rewrites drawings on these images: what it does until it calls the answered function is one
 * step for undo. `isConcerned` narrows it to some of the drawings there.
 */
export function beginEdit(images: readonly string[], isConcerned: (annotation: Annotation) => boolean = () => true): () => void {
  const concerned = () => annotationsOn(images).filter(isConcerned)
  const took = copyAnnotations(concerned())
  return () => {
    const now = concerned()
    markFinished(now)
    if (took.length + now.length > 0) record({ images, brought: idsOf(now), took })
  }
}

/** One step for undo. */
function deleteDrawings(drawings: readonly Annotation[]): void {
  if (drawings.length === 0) return
  const ids = new Set(idsOf(drawings))
  const finish = beginEdit(imagesBeneath(drawings), ({ annotationUID }) => ids.has(annotationUID ?? ''))
  removeAnnotations(drawings)
  finish()
  redrawAnnotations()
}

export const deleteSelectedDrawings = (): void => deleteDrawings(selectedAnnotations())

/** Removes what these tools drew on the cell's own images. */
export function clearDrawings(viewportId: string, tools: readonly ToolId[]): void {
  cancelDrawing(viewportId)
  const names: readonly (string | undefined)[] = tools.map((tool) => TOOLS[tool].toolkit)
  deleteDrawings(annotationsOfViewport(viewportId).filter(({ metadata }) => names.includes(metadata?.toolName)))
}

/** A cell has come to show other images: what the user cannot see any more is not selected, and undo may reach other steps. */
export function noteShownImages(): void {
  deselectAnnotations(selectedAnnotations().filter((annotation) => !isShownSomewhere(drawnOn(annotation) ?? '')))
  history.setState((before) => ({ ...before }))
}

/** The source is closed. Until then drawings stay with their images, whichever are on screen. */
export function forgetAllDrawings(): void {
  removeAnnotations(allAnnotations())
  history.setState(NO_HISTORY)
}
