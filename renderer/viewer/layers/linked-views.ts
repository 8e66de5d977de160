/** What the cells have in common while several are on screen. Cells read it themselves: the point moves with the hand. */
import { createStore } from 'zustand/vanilla'
import type { Vector3 } from '#shared/geometry/vectors.ts'

export type PatientPoint = {
  readonly position: Vector3
  /** Points of another one mean other places. Nothing where the file names none. */
  readonly frameOfReference?: string
}

export type LinkedViews = {
  /** Scrolling one cell scrolls the others. */
  readonly linkedScroll: boolean
  /** The others show where the slice of the active cell cuts them. */
  readonly referenceLines: boolean
  /** A point that is picked in the active cell shows in all. */
  readonly cursor: boolean
  readonly point: PatientPoint | null
  /** Both as they were before the cursor changed them. */
  readonly beforeCursor?: { readonly linkedScroll: boolean; readonly referenceLines: boolean }
}

export type LinkName = 'linkedScroll' | 'referenceLines' | 'cursor'

export const NOTHING_LINKED: LinkedViews = { linkedScroll: false, referenceLines: false, cursor: false, point: null }

export const linkedViews = createStore(() => NOTHING_LINKED)

/** Lines and cursor would hide each other, and the cursor needs the others to come along. */
export function withLink(views: LinkedViews, name: LinkName, isOn: boolean): LinkedViews {
  const { linkedScroll, referenceLines, beforeCursor } = views
  if (name === 'linkedScroll') return { ...views, linkedScroll: isOn }
  if (name === 'referenceLines') return { linkedScroll, referenceLines: isOn, cursor: views.cursor && !isOn, point: isOn ? null : views.point }
  if (isOn) return { linkedScroll: true, referenceLines: false, cursor: true, point: null, beforeCursor: { linkedScroll, referenceLines } }
  return {
    linkedScroll: linkedScroll && beforeCursor?.linkedScroll !== false,
    referenceLines: beforeCursor?.referenceLines ?? false,
    cursor: false,
    point: null,
  }
}

/** What the others follow when a cell has scrolled. */
export function followedBy({ linkedScroll, referenceLines, cursor, point }: LinkedViews, isActive: boolean): 'slice' | 'point' | undefined {
  // With lines on, they are to stay where they are cut.
  if (linkedScroll) return cursor || !referenceLines ? 'slice' : undefined
  return cursor && point && isActive ? 'point' : undefined
}
