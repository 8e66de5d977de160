/** What undo and redo go through. The reverse of a step is a step, so that both are one and the same thing. */
import type { Annotation } from '../../imaging/index.ts'

export type Step = {
  /** The images, or the volumes of rebuilt planes, that it changed. */
  readonly images: readonly string[]
  /** Ids of the drawings that are there because of it. */
  readonly brought: readonly string[]
  /** The drawings that are gone because of it. */
  readonly took: readonly Annotation[]
  /** Of somebody who keeps what he draws himself: `takeBack` does the opposite, and answers the step that does it again. */
  readonly own?: { readonly takeBack: () => Step; readonly isThere: () => boolean }
}

export type History = { readonly undo: readonly Step[]; readonly redo: readonly Step[] }

export const NO_HISTORY: History = { undo: [], redo: [] }

export type Direction = keyof History

const OPPOSITE: Readonly<Record<Direction, Direction>> = { undo: 'redo', redo: 'undo' }

export const withStep = ({ undo }: History, step: Step): History => ({ undo: [...undo, step], redo: [] })

/** The newest step that still changes something the user can see. Those on hidden cells wait until they are back. */
export const nextStep = (history: History, direction: Direction, isLive: (step: Step) => boolean): Step | undefined =>
  history[direction].findLast(isLive)

/** `opposite` brings back what reversing the step takes away. */
export function withReversed(history: History, direction: Direction, step: Step, opposite: Step): History {
  const other = OPPOSITE[direction]
  const rest = history[direction].filter((each) => each !== step)
  return { ...history, [direction]: rest, [other]: [...history[other], opposite] }
}
