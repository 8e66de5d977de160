/** The steps that undo takes back and redo does again. To reverse a step is a step itself, so both work in the same way. */
import type { Annotation } from '../../imaging/index.ts'

export type Step = {
  /** The ids of the images, or of the volumes behind rebuilt planes, whose drawings the step has changed. */
  readonly images: readonly string[]
  /** The ids of the drawings that the step has added. */
  readonly brought: readonly string[]
  /** The drawings that the step has removed. A changed drawing is here as it was before, and its id is in `brought`. */
  readonly took: readonly Annotation[]
  /**
   * Set for drawings that are no annotations of the toolkit, such as lesions. `takeBack` reverses the step and answers the
   * one that does it again. `isThere` tells whether what the step has changed still exists.
   */
  readonly own?: { readonly takeBack: () => Step; readonly isThere: () => boolean }
}

export type History = { readonly undo: readonly Step[]; readonly redo: readonly Step[] }

export const NO_HISTORY: History = { undo: [], redo: [] }

export type Direction = keyof History

const OPPOSITE: Readonly<Record<Direction, Direction>> = { undo: 'redo', redo: 'undo' }

const idsIn = ({ brought, took }: Step) => [...brought, ...took.map(({ annotationUID }) => annotationUID)]

/** A new drawing ends all that could be redone. A drawing that is only changed ends what could be redone of itself. */
export function withStep({ undo, redo }: History, step: Step): History {
  const { brought, took } = step
  const isChange = took.length > 0 && took.every(({ annotationUID }) => brought.includes(annotationUID ?? ''))
  const touched = new Set(idsIn(step))
  return { undo: [...undo, step], redo: isChange ? redo.filter((each) => !idsIn(each).some((id) => touched.has(id))) : [] }
}

/** The newest step that would change something on screen. Steps on hidden images wait until these are shown again. */
export const nextStep = (history: History, direction: Direction, isLive: (step: Step) => boolean): Step | undefined =>
  history[direction].findLast(isLive)

/** The history after a step was reversed. `opposite` is the step that does it again. */
export function withReversed(history: History, direction: Direction, step: Step, opposite: Step): History {
  const other = OPPOSITE[direction]
  const rest = history[direction].filter((each) => each !== step)
  return { ...history, [direction]: rest, [other]: [...history[other], opposite] }
}
