/**
 * The one owner of what is drawn on images. Whatever happens to a drawing is told here first and goes on in this
 * order: whoever claims a new one for himself, then undo, then everybody else.
 */
import { createStore } from 'zustand/vanilla'
import { reportUsage } from '../../analytics/index.ts'
import {
  allAnnotations, annotationsOfSeries, annotationsOfViewport, annotationsOn, cancelDrawing, drawnOn, dropAnyHalfDrawn,
  findAnnotation, followAnnotations, isShownSomewhere, markFinished, putAnnotationsBack, redrawAnnotations, removeAnnotations,
  selectedAnnotations, seriesOfImage, type Annotation,
} from '../../imaging/index.ts'
import { toolOfAnnotation, TOOLS, type ToolId } from '../records/tools.ts'
import { copyAnnotations } from './copy-annotations.ts'
import { nextStep, NO_HISTORY, withoutPlaces, withStep, withTurned, type Direction, type Step } from './history.ts'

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

const placesOf = (annotations: readonly Annotation[]) => annotations.flatMap((annotation) => drawnOn(annotation) ?? [])
const idsOf = (annotations: readonly Annotation[]) => annotations.flatMap(({ annotationUID }) => annotationUID ?? [])

const record = (step: Step) => history.setState((before) => withStep(before, step))

followAnnotations({
  onDrawn(annotation) {
    const tool = toolOfAnnotation(annotation.metadata?.toolName)
    if (!tool || [...listeners].some(({ claim }) => claim?.(annotation))) return
    // A region that only set the window is gone by now.
    const stays = findAnnotation(annotation.annotationUID ?? '') === annotation
    if (stays) record({ places: placesOf([annotation]), brought: idsOf([annotation]), took: [] })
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
 * For what is drawn but no drawing of the toolkit's. `turn` takes back what was done and answers the function that does
 * it again, which answers one that takes it back, and so on. `isThere` tells whether what it changes still exists.
 */
export function recordOwnStep(places: readonly string[], turn: Turn, isThere: () => boolean): void {
  const stepOf = (next: Turn): Step => ({ places, brought: [], took: [], own: { turn: () => stepOf(next()), isThere } })
  record(stepOf(turn))
}

type Turn = () => Turn

const isLive = ({ places, brought, took, own }: Step) =>
  places.some(isShownSomewhere) && (own ? own.isThere() : took.length > 0 || brought.some((id) => findAnnotation(id) !== undefined))

export const canTurn = (direction: Direction): boolean => nextStep(history.getState(), direction, isLive) !== undefined

/** Answers whether there was something to undo or redo. */
export function turn(direction: Direction): boolean {
  // What is still being drawn is the last thing that was done.
  if (direction === 'undo' && dropAnyHalfDrawn()) return true
  const step = nextStep(history.getState(), direction, isLive)
  if (!step) return false
  if (step.own) {
    const opposite = step.own.turn()
    history.setState((before) => withTurned(before, direction, step, opposite))
    return true
  }
  const { places, brought, took } = step
  // As they are now, so that turning back loses no later change.
  const gone = brought.flatMap((id) => findAnnotation(id) ?? [])
  markFinished(took)
  removeAnnotations(gone)
  putAnnotationsBack(took)
  history.setState((before) => withTurned(before, direction, step, { places, brought: idsOf(took), took: gone }))
  for (const annotation of took) for (const { onBack } of listeners) onBack?.(annotation)
  redrawAnnotations()
  return true
}

/**
 * For a program that rewrites drawings on these images: what it does until it calls the answered function is one
 * step for undo. `isConcerned` narrows it to some of the drawings there.
 */
export function beginEdit(places: readonly string[], isConcerned: (annotation: Annotation) => boolean = () => true): () => void {
  const concerned = () => annotationsOn(places).filter(isConcerned)
  const took = copyAnnotations(concerned())
  return () => {
    const now = concerned()
    markFinished(now)
    if (took.length + now.length > 0) record({ places, brought: idsOf(now), took })
  }
}

/** Those that are selected now; undo brings them back. */
export function deleteSelectedDrawings(): void {
  const selected = selectedAnnotations()
  if (selected.length === 0) return
  const finish = beginEdit(placesOf(selected), (annotation) => idsOf(selected).includes(annotation.annotationUID ?? ''))
  removeAnnotations(selected)
  finish()
  redrawAnnotations()
}

/** Removes what these tools drew on the cell's own images. It cannot be undone, and nothing before it can. */
export function clearDrawings(viewportId: string, tools: readonly ToolId[]): void {
  cancelDrawing(viewportId)
  const names: readonly (string | undefined)[] = tools.map((tool) => TOOLS[tool].toolkit)
  removeAnnotations(annotationsOfViewport(viewportId).filter(({ metadata }) => names.includes(metadata?.toolName)))
  history.setState(NO_HISTORY)
  redrawAnnotations()
}

export function forgetSeriesDrawings(seriesUID: string): void {
  const annotations = annotationsOfSeries(seriesUID)
  const places = new Set(placesOf(annotations))
  removeAnnotations(annotations)
  history.setState((before) => withoutPlaces(before, (place) => places.has(place) || seriesOfImage(place) === seriesUID))
}

export function forgetAllDrawings(): void {
  removeAnnotations(allAnnotations())
  history.setState(NO_HISTORY)
}
